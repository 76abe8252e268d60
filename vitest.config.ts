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
        // They take longest and begin first, since vitest sorts by these names: the short tests fill the cores at the end.
        test: { name: 'journeys', include: ['e2e/**/*.test.ts'], exclude: never, ...patient },
      },
    ],
  },
});
