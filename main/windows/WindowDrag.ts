import type { Stop } from '../../shell/signal';
import type { Point, ShellSystem, ShellWindow } from '../../shell/types';

const frameMs = 16;

/** Moves a window with the pointer, where pages draw the title bar themselves. */
export class WindowDrag {
  private end: Stop | null = null;

  constructor(private readonly system: ShellSystem) {}

  start(window: ShellWindow, from: Point): void {
    if (window.destroyed || window.maximized) return;
    this.stop();
    const { x, y, width, height } = window.bounds;
    window.setResizable(false);
    const timer = setInterval(async () => {
      const pointer = await this.system.pointer();
      if (window.destroyed) this.stop();
      else if (this.end === end)
        window.setBounds({ x: x + pointer.x - from.x, y: y + pointer.y - from.y, width, height });
    }, frameMs);
    const end = () => {
      clearInterval(timer);
      if (!window.destroyed) window.setResizable(true);
    };
    this.end = end;
  }

  stop(): void {
    this.end?.();
    this.end = null;
  }
}
