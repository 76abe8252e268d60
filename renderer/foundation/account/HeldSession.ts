import type { LoginType } from './records';
import type { SessionCredential } from './sessionCredential';

type CredentialListener = (credential: SessionCredential | null) => void;

/**
 * The session that a page holds. Sessions are numbered: whatever comes back for an older number changes nothing.
 */
export class HeldSession {
  credential: SessionCredential | null = null;
  loginType: LoginType | null = null;
  generation = 0;
  /** Its end is under way. */
  isExpiring = false;
  isDisposed = false;
  private readonly listeners = new Set<CredentialListener>();

  isCurrent(generation: number): boolean {
    return !this.isDisposed && generation === this.generation;
  }

  /** Ends all that runs for the session so far, and answers the number of the next one. */
  begin(): number {
    return ++this.generation;
  }

  hold(credential: SessionCredential, loginType: LoginType): void {
    this.credential = { ...credential, refreshAt: Date.now() };
    this.loginType = loginType;
    this.isExpiring = false;
    this.tell();
  }

  forget(): void {
    this.begin();
    this.credential = null;
    this.loginType = null;
    this.tell();
  }

  subscribe(listener: CredentialListener): () => void {
    this.listeners.add(listener);
    listener(this.credential);
    return () => this.listeners.delete(listener);
  }

  tell(): void {
    for (const listener of this.listeners) listener(this.credential);
  }

  dispose(): void {
    this.isDisposed = true;
    this.begin();
    this.listeners.clear();
  }
}
