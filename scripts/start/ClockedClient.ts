import { appendFileSync, cpSync, rmSync, symlinkSync } from 'node:fs';
import path from 'node:path';
import { Client } from '../../e2e/client';
import { dist, type Machine } from '../../e2e/machine';

/** Notes when the first page has drawn its files and is free again. */
const clock = `
;(function look() {
  if (!location.pathname.endsWith('/index.html')) return;
  if (!document.querySelector('.home-page [role=row]')) return requestAnimationFrame(look);
  const { port1, port2 } = new MessageChannel();
  port1.onmessage = () => { globalThis.usableAt ??= Date.now(); };
  port2.postMessage(0);
})();`;

/** A copy of the built client with a clock in its pages: a tool that is connected from the start would slow it down. */
export class ClockedClient {
  private readonly program: string;

  constructor(private readonly machine: Machine) {
    const copy = path.join(machine.folder, 'clocked');
    cpSync(dist, path.join(copy, 'dist'), { recursive: true });
    symlinkSync(path.resolve(dist, '../node_modules'), path.join(copy, 'node_modules'));
    appendFileSync(path.join(copy, 'dist/bridge/pageScript.js'), clock);
    this.program = path.join(copy, 'dist/main/index.js');
  }

  /** From its first moment until somebody can work in the main window. */
  async start(): Promise<number> {
    const { machine } = this;
    rmSync(path.join(machine.userData, 'browser/DevToolsActivePort'), { force: true });
    const began = Date.now();
    const program = machine.run(process.execPath, [this.program, ...machine.clientArgs]);
    await program.prints(/monitor-ready/);
    const client = await Client.connect(program, machine.userData);
    const page = await client.page('index');
    const usable = await page.waitForFunction(() => (globalThis as { usableAt?: number }).usableAt);
    const took = (await usable.jsonValue())! - began;
    await client.quit();
    return took;
  }
}
