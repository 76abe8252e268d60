import { defineConfig } from 'vitest/config';

const never = ['**/node_modules/**', 'dist/**'];

/** A busy machine takes its time. */
const patient = {
  expect: { poll: { timeout: 60_000 } },
  testTimeout: 300_000,
  hookTimeout: 300_000,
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
