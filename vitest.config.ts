import { defineConfig } from 'vitest/config'

const isolated = ['src/**/*.isolated.test.ts']
const setupFiles = ['test/support/leak-guard.ts']

export default defineConfig({
  test: {
    pool: 'forks',
    projects: [
      {
        // Test files share processes, which makes them several times faster; the guard names those that leak.
        test: {
          name: 'unit',
          include: ['src/**/*.test.ts', 'test/support/**/*.test.ts'],
          exclude: isolated,
          isolate: false,
          setupFiles,
        },
      },
      { test: { name: 'isolated', include: isolated } },
      {
        test: {
          name: 'page',
          include: ['src/**/*.test.tsx'],
          isolate: false,
          environment: 'happy-dom',
          setupFiles,
        },
      },
      {
        test: {
          name: 'end-to-end',
          include: ['test/end-to-end/**/*.test.ts'],
          globalSetup: 'test/support/display.ts',
          testTimeout: 60_000,
          hookTimeout: 60_000,
        },
      },
    ],
  },
})
