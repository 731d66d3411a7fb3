import type { Reporter, TestModule } from 'vitest/node';

/** Prints one last line that sums up the whole run, for people and for scripts. */
export class ClosingLine implements Reporter {
  onTestRunEnd(modules: readonly TestModule[]): void {
    let passed = 0;
    let failed = 0;
    for (const file of modules) {
      failed += file.errors().length; // a file that could not load has no tests to fail
      for (const test of file.children.allTests()) {
        const { state } = test.result();
        if (state === 'passed') passed += 1;
        if (state === 'failed') failed += 1;
      }
    }
    console.log(`${passed} passed, ${failed} failed`);
  }
}
