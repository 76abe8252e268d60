import { TestHost } from './testHost';

/** Downloads in a process of its own, which can be killed. */
const host = await new TestHost().init();
const { finish } = await host.start(JSON.parse(process.argv[2]!));
await finish;
