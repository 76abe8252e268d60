import type { DirPathEntry } from '../../drive/records';

/** The folders from the root down to the open one. */
export class DirectoryStack {
  private path: readonly DirPathEntry[] = [];
  private readonly listeners = new Set<() => void>();

  readonly getPath = () => this.path;

  readonly follow = (listener: () => void): (() => void) => {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  };

  readonly enter = (entry: DirPathEntry): void => {
    if (this.path.length > 0) this.show([...this.path, entry]);
  };

  readonly jumpTo = (index: number): void => {
    if (index >= 0 && index < this.path.length - 1) this.show(this.path.slice(0, index + 1));
  };

  readonly replacePath = (path: readonly DirPathEntry[]): void => {
    if (path.length > 0) this.show(path);
  };

  readonly reset = (root: DirPathEntry): void => this.show([root]);

  /** Keeps the path that leads from this root, else starts there. Answers the folder to open. */
  readonly restoreOrReset = (root: DirPathEntry): DirPathEntry => {
    if (this.path[0]?.key !== root.key) this.reset(root);
    return this.path.at(-1)!;
  };

  private show(path: readonly DirPathEntry[]): void {
    this.path = path;
    for (const listener of this.listeners) listener();
  }
}
