export type DeepLinkToast = (text: string, level?: 'info' | 'success' | 'warning' | 'error') => void;

/** Downloads what a link from the browser names. No link is followed yet. */
export function useDeepLinkDownload(_toast: DeepLinkToast): void {}

/** Plays what a link from the browser names. No link is followed yet. */
export function useDeepLinkPlayback(): void {}
