// The whole check that a change has to pass: style, types, tests and journeys. Arguments go to the test runner.
import { spawnSync } from 'node:child_process';
import { fileURLToPath } from 'node:url';
import { editors, installPackages, installPrograms, Missing, networkTools } from './install.mjs';

const root = fileURLToPath(new URL('..', import.meta.url));
const step = (command, args) => {
  const { status } = spawnSync(command, args, { cwd: root, stdio: 'inherit' });
  if (status !== 0) process.exit(status ?? 1);
};

try {
  const desktop = [
    'xclip',
    'Xvfb',
    'xvfb-run',
    'xauth',
    'openbox',
    'xdotool',
    'dbus-run-session',
    'gio',
    'mpv',
    '7zz',
    'pdftohtml',
  ];
  const programs = ['chromium', ...desktop, ...editors, ...networkTools];
  const missing = installPrograms(programs, { fonts: true, needed: ['chromium'] });
  if (missing.length) console.log(`Journeys that need ${missing.join(', ')} are skipped.`);
  installPackages();
} catch (error) {
  if (!(error instanceof Missing)) throw error;
  console.error(error.message);
  process.exit(1);
}

const selected = process.argv.slice(2);
if (!selected.length) step('npm', ['run', 'check']);
step('node', ['scripts/build.mjs']);
step('npx', ['vitest', 'run', ...selected]);
