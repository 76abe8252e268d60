/** Cloud files that are open in local applications. None can be opened yet. */
export class NativeEdit {
  disposeNativeEdit(): void {}

  /** Hears of each entry that a page reads or sets: transfer lists name copies that must stay. */
  observeTransferListValue(_key: string, _value: string | undefined): void {}
}
