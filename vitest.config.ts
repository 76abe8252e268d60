import { defineConfig } from 'vitest/config';
import { patience } from './e2e/patience.ts';

const never = ['**/node_modules/**', 'dist/**'];

const patient = {
  expect: { poll: { timeout: patience } },
  testTimeout: 5 * patience,
  hookTimeout: 5 * patience,
};

export default defineConfig({
  test: {
    reporters: ['default', './scripts/plainCount.mjs'],
    silent: 'passed-only',
    // The second one uses the folder of the first.
    globalSetup: ['./scripts/temporaryFolder.mjs', './scripts/builtThreads.mjs'],
    projects: [
      {
        test: {
          name: 'unit',
          include: ['{bridge,cloud,common,engine,main,renderer,shell}/**/*.test.{ts,tsx}'],
          exclude: never,
          ...patient,
        },
      },
      {
        // Each file starts a client of its own, with a browser: a few at a time are plenty.
        test: {
          name: 'journeys',
          include: ['e2e/**/*.test.ts'],
          exclude: never,
          ...patient,
          maxWorkers: 4,
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
});
