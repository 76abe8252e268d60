import { readFileSync } from 'node:fs';
import path from 'node:path';
import { writeFileWhole } from '../../storage/writeFileWhole';
import type { CloudDir } from '../cloud';

/** What a test has made or is about to make. */
export interface TestTrace {
  /** The local folder. */
  scratch: string;
  /** The folder in the drive: its place and name, and all of it once the service has made it. */
  parent: CloudDir;
  name: string;
  made?: CloudDir;
  /** Folders that the test has taken out of the drive, but maybe not out of the recycle bin. */
  removed?: CloudDir[];
}

/** Of one account's tests, on the disk: what a killed client leaves behind is found again. */
export class TestTraces {
  private readonly file: string;

  constructor(
    userData: string,
    private readonly uid: string,
  ) {
    this.file = path.join(userData, 'network-diag-traces.json');
  }

  list(): TestTrace[] {
    return this.read()[this.uid] ?? [];
  }

  put(trace: TestTrace): void {
    this.write([...this.without(trace), trace]);
  }

  drop(trace: TestTrace): void {
    this.write(this.without(trace));
  }

  private without({ scratch }: TestTrace): TestTrace[] {
    return this.list().filter(other => other.scratch !== scratch);
  }

  private read(): Record<string, TestTrace[]> {
    try {
      return Object(JSON.parse(readFileSync(this.file, 'utf8')));
    } catch {
      return {};
    }
  }

  private write(traces: TestTrace[]): void {
    const { [this.uid]: _, ...others } = this.read();
    writeFileWhole(
      this.file,
      JSON.stringify(traces.length ? { ...others, [this.uid]: traces } : others, null, 2),
    );
  }
}
