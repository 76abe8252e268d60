import type { ShellPage } from '../../shell/types';
import { NativeEditContext, type NativeEditNeeds } from './NativeEditContext';

export interface NativeEditAccess {
  context: NativeEditContext;
  /** Tells one sign-in from another. */
  savedAt: number;
  /** False when the account or the page has changed since. What was asked for then isn't for this page any more. */
  isCurrent(): boolean;
}

/** Cloud files that are open in local applications, for the account that is signed in. */
export class NativeEdit {
  private context: NativeEditContext | undefined;

  constructor(private readonly needs: NativeEditNeeds) {}

  /** Only for the main page of somebody who is signed in. */
  accessOf(page: ShellPage): NativeEditAccess | undefined {
    const { credentials } = this.needs;
    const credential = credentials.loadCredential();
    if (!credential || !this.isLivePage(page)) return undefined;
    const { uid, savedAt } = credential;
    const context = this.nativeEditContextFor(uid);
    return {
      context,
      savedAt,
      isCurrent: () =>
        this.isLivePage(page) && this.isCurrent(context) && credentials.loadCredential()?.savedAt === savedAt,
    };
  }

  /** Editors keep their files. What is saved meanwhile is sent when the same account signs in again. */
  disposeNativeEdit(): void {
    this.replaceContext(undefined);
  }

  private nativeEditContextFor(uid: string): NativeEditContext {
    if (this.context?.uid === uid) return this.context;
    const context = new NativeEditContext(uid, {
      ...this.needs,
      isLivePage: page => this.isLivePage(page),
      isCurrent: each => this.isCurrent(each),
    });
    this.replaceContext(context);
    return context;
  }

  /** Sets the new context before it ends the old one: no page hears how that ends. */
  private replaceContext(context: NativeEditContext | undefined): void {
    const old = this.context;
    this.context = context;
    old?.dispose();
  }

  private isCurrent(context: NativeEditContext): boolean {
    return this.context === context && this.needs.credentials.loadCredential()?.uid === context.uid;
  }

  private isLivePage(page: ShellPage): boolean {
    return !page.destroyed && this.needs.pages.isMainPage(page.url);
  }
}
