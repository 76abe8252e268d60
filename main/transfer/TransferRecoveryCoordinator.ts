import type { ShellPage } from '../../shell/types';

/** Keeps the transfer lists of the main page over a quit. Nothing is transferred yet. */
export class TransferRecoveryCoordinator {
  setOwner(_page: ShellPage): void {}

  beginQuit(): void {}

  finishQuit(): void {}

  ignoresWrite(_page: ShellPage, _key: string): boolean {
    return false;
  }
}
