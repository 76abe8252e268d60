/** Puts the colour theme on the document. Whatever isn't "dark" is light. */
export function applyTheme(theme: unknown): void {
  const shown = theme === 'dark' ? 'dark' : 'light';
  const root = document.documentElement;
  root.setAttribute('data-theme', shown);
  root.setAttribute('theme-mode', shown);
}

export function detectDesktopPlatform(platformName: string): 'mac' | 'windows' | undefined {
  if (platformName.startsWith('Mac')) return 'mac';
  return platformName.startsWith('Win') ? 'windows' : undefined;
}

/** On macOS the page leaves room for the system's window buttons, unless it fills the screen. Answers its stop. */
export function setupWindowChrome(): () => void {
  if (detectDesktopPlatform(navigator.platform) !== 'mac') return () => {};
  const root = document.documentElement;
  root.setAttribute('data-platform', 'mac');
  const follow = () => root.toggleAttribute('data-fullscreen', isFullScreenViewport());
  follow();
  window.addEventListener('resize', follow);
  return () => window.removeEventListener('resize', follow);
}

function isFullScreenViewport(): boolean {
  const { width, height } = screen;
  return width > 0 && height > 0 && innerWidth >= width && innerHeight >= height;
}
