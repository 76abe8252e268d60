import type { PlatformAdapter } from './PlatformAdapter';

export class PlatformNotRegisteredError extends Error {
  override readonly name = 'PlatformNotRegisteredError';

  constructor() {
    super(
      'Platform adapter has not been registered. Call registerPlatform() at the app entry before rendering.',
    );
  }
}

/** An adapter lacks a capability. */
export class NotSupportedError extends Error {
  override readonly name = 'NotSupportedError';

  constructor(
    readonly capability: string,
    message = `Capability "${capability}" is not supported on the current platform.`,
  ) {
    super(message);
  }
}

/** A page has one adapter, from its start to its end. */
let registered: PlatformAdapter | undefined;

export function registerPlatform(adapter: PlatformAdapter): void {
  if (registered) throw new Error('Platform adapter has already been registered.');
  registered = adapter;
}

export function getPlatform(): PlatformAdapter {
  if (!registered) throw new PlatformNotRegisteredError();
  return registered;
}

/** For code that also runs in pages without an adapter, such as the sign-in page. */
export const findPlatform = (): PlatformAdapter | undefined => registered;
