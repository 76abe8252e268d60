/** Cloud files that are open in local applications. */
export class NativeEdit {
  disposeNativeEdit(): void {}
}
