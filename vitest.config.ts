import { defineConfig } from 'vitest/config';

const never = ['**/node_modules/**', 'dist/**'];

/** A busy machine takes its time. */
const patient = { poll: { timeout: 15_000 } };

/** Where a whole check would fail for one thing that came late. */
const secondTries = process.env.CI ? 1 : 0;

export default defineConfig({
  test: {
    reporters: ['default', './scripts/plainCount.mjs'],
    silent: 'passed-only',
    globalSetup: './scripts/temporaryFolder.mjs',
    projects: [
      {
        test: {
          name: 'unit',
          include: ['{bridge,cloud,common,engine,main,renderer,shell}/**/*.test.{ts,tsx}'],
          exclude: never,
          testTimeout: 30_000,
          expect: patient,
          hookTimeout: 20_000,
          retry: secondTries,
        },
      },
      {
        // Each file starts a client of its own, with a browser: a few at a time are plenty.
        test: {
          name: 'journeys',
          include: ['e2e/**/*.test.ts'],
          exclude: never,
          testTimeout: 60_000,
          expect: patient,
          hookTimeout: 60_000,
          maxWorkers: 4,
          retry: secondTries,
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
});
