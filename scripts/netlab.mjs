// Runs a command at home behind a router, with a pretend internet beyond it. Root alone can make such a network.
//   npm run netlab -- npm start
//   npm run netlab -- --line=80mbit COMMAND     client and local cloud speak over such a line
//   npm run netlab -- --table                   breaks each link, and compares what the network diagnosis says
import { spawnSync } from 'node:child_process';
import { fileURLToPath } from 'node:url';
import { installPackages, installPrograms, Missing, networkTools } from './install.mjs';

try {
  installPrograms(['chromium', ...networkTools]);
  installPackages();
  const { build } = await import('./build.mjs');
  await build();
  // Ctrl+C is for the command, which ends in order; then this does.
  process.on('SIGINT', () => {});
  const script = fileURLToPath(new URL('../e2e/netlab/index.ts', import.meta.url));
  const { status } = spawnSync('npx', ['tsx', script, ...process.argv.slice(2)], { stdio: 'inherit' });
  process.exitCode = status ?? 1;
} catch (error) {
  if (!(error instanceof Missing)) throw error;
  console.error(error.message);
  process.exitCode = 1;
}
