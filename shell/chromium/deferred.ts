/** A value that comes later, from somebody else. */
export class Deferred<Value> {
  resolve!: (value: Value) => void;
  readonly promise = new Promise<Value>(resolve => {
    this.resolve = resolve;
  });
}
