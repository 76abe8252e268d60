/** Ends what the call that answered it has started. Calling it twice does no harm. */
export type Stop = () => void;

/** One kind of event of one object. */
export class Signal<Args extends unknown[] = []> {
  private listeners: ((...args: Args) => void)[] = [];

  on(listener: (...args: Args) => void): Stop {
    // A wrapper of its own, so that one listener registered twice is two registrations.
    const own = (...args: Args) => listener(...args);
    this.listeners = [...this.listeners, own];
    return () => {
      this.listeners = this.listeners.filter(other => other !== own);
    };
  }

  once(listener: (...args: Args) => void): Stop {
    const stop = this.on((...args) => {
      stop();
      listener(...args);
    });
    return stop;
  }

  /** Calls the listeners in the order of their registration. */
  emit(...args: Args): void {
    for (const listener of this.listeners) listener(...args);
  }
}

/** An event that a listener can hold back: what it announces then doesn't happen. */
export class Holdable {
  private isHeld = false;

  hold(): void {
    this.isHeld = true;
  }

  get held(): boolean {
    return this.isHeld;
  }
}
