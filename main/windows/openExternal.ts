import type { ShellDesktop } from '../../shell/types';

const schemes = new Set(['http:', 'https:', 'mailto:', 'tel:']);

/** Other schemes could start any program of the user's, with arguments that a page has chosen. */
export async function openExternal(desktop: ShellDesktop, url: unknown): Promise<void> {
  if (typeof url !== 'string' || !URL.canParse(url) || !schemes.has(new URL(url).protocol)) {
    throw new Error('Only web, mail and telephone addresses can be opened');
  }
  await desktop.openExternal(new URL(url).href);
}
