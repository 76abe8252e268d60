import type { EditStorage } from './EditStorage';

/** Cloud files that are open in local applications. None can be opened yet. */
export class NativeEdit {
  constructor(readonly storage: EditStorage) {}

  disposeNativeEdit(): void {}

  /** A page uploads this file: when it is the copy of an open one, it has to stay. */
  rememberEditPath(file: string): void {
    this.storage.folders.rememberEditPath(file);
  }

  /** Hears of each entry that a page reads or sets: transfer lists name copies that must stay. */
  observeTransferListValue(_key: string, _value: string | undefined): void {}
}
