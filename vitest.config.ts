import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { defineConfig } from 'vitest/config';
import { assemblyScript } from './scripts/assemblyScript.mjs';
import { secondRuns } from './scripts/secondRuns.mjs';

const FOLDERS = ['bridge', 'shell', 'host', 'browser', 'src', 'service', 'scripts'];
const TESTS = `{${FOLDERS}}/**/*.test.{ts,tsx}`;
/** The tests that replace a module, or count the timers: others may leave some running. */
const alone = FOLDERS.flatMap((folder) =>
  readdirSync(folder, { recursive: true, encoding: 'utf8' }).map((file) => join(folder, file)),
).filter((file) => /\.test\.tsx?$/.test(file) && /vi\.(mock|getTimerCount)\(/.test(readFileSync(file, 'utf8')));

export default defineConfig({
  plugins: [assemblyScript()],
  test: {
    environment: 'node',
    // Some start FFmpeg, a browser or a server, and a busy computer takes its time.
    testTimeout: 60_000,
    // A busy computer can also stand still for a moment, just when a test waits for a timeout.
    retry: 1,
    reporters: ['default', secondRuns],
    projects: [
      // Loading modules takes most of the time, so the test files share them, except those in `alone`.
      { extends: true, test: { name: 'sharing', include: [TESTS], exclude: alone, isolate: false } },
      { extends: true, test: { name: 'alone', include: alone } },
    ],
  },
});
