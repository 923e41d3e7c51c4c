import { defineConfig } from 'vitest/config'

const isolated = ['src/**/*.isolated.test.ts']
const setupFiles = ['test/support/patient-waits.ts', 'test/support/leak-guard.ts']

export default defineConfig({
  test: {
    pool: 'forks',
    globalSetup: 'test/support/temporary-folder.ts',
    // What a test waits for comes at once, but not on a busy machine.
    testTimeout: 30_000,
    hookTimeout: 30_000,
    expect: { poll: { timeout: 10_000 } },
    projects: [
      {
        extends: true,
        // Test files share processes, which makes them several times faster; the guard names those that leak.
        test: {
          name: 'unit',
          include: ['src/**/*.test.ts', 'test/support/**/*.test.ts'],
          exclude: isolated,
          isolate: false,
          setupFiles,
        },
      },
      { extends: true, test: { name: 'isolated', include: isolated } },
      {
        extends: true,
        test: {
          name: 'page',
          include: ['src/**/*.test.tsx'],
          environment: 'happy-dom',
          isolate: false,
          setupFiles,
        },
      },
      {
        extends: true,
        test: {
          name: 'end-to-end',
          include: ['test/end-to-end/**/*.test.ts'],
          globalSetup: 'test/support/display.ts',
          // Each file runs the whole program and a browser.
          maxWorkers: 4,
          testTimeout: 180_000,
          hookTimeout: 180_000,
          expect: { poll: { timeout: 60_000 } },
        },
      },
    ],
  },
})
