// Prints how fast the client is. Each bench can be run alone: npm run bench:cache
import { spawnSync } from 'node:child_process';
import { readdirSync } from 'node:fs';
import { fileURLToPath } from 'node:url';

const folder = fileURLToPath(new URL('.', import.meta.url));
for (const file of readdirSync(folder).filter(name => /^bench-.*\.ts$/.test(name))) {
  console.log(`\n— ${file.slice('bench-'.length, -'.ts'.length)}`);
  const { status } = spawnSync('npx', ['tsx', folder + file], { stdio: 'inherit' });
  if (status !== 0) process.exitCode = 1;
}
