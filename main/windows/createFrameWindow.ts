import type { Point, Shell, ShellWindow } from '../../shell/types';

interface FrameWindowNeeds {
  shell: Shell;
  icon: string;
  frameColour(): string;
}

/** The hidden window that the start-up page and then the main window's views fill. */
export function createFrameWindow(
  { shell, icon, frameColour }: FrameWindowNeeds,
  position?: Point,
): ShellWindow {
  return shell.windows.create({
    content: 'frame',
    width: 1280,
    height: 800,
    minimum: { width: 960, height: 600 },
    position,
    title: 'Harbel',
    background: frameColour(),
    icon,
  });
}
