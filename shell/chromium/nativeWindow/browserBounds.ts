import type { Rectangle } from '../../types';
import type { Session } from '../protocol';

type State = 'normal' | 'minimized' | 'maximized' | 'fullscreen';

interface Bounds {
  left: number;
  top: number;
  width: number;
  height: number;
  windowState: State;
}

/** The place of a window as the browser knows it. */
export class BrowserBounds {
  private constructor(
    private readonly session: Session,
    private readonly windowId: number,
  ) {}

  static async of(session: Session): Promise<BrowserBounds> {
    const { windowId } = await session.send<{ windowId: number }>('Browser.getWindowForTarget');
    return new BrowserBounds(session, windowId);
  }

  async get(): Promise<Rectangle & { windowState: State }> {
    const { bounds } = await this.session.send<{ bounds: Bounds }>('Browser.getWindowBounds', {
      windowId: this.windowId,
    });
    const { left: x, top: y, ...rest } = bounds;
    return { x, y, ...rest };
  }

  set({ x: left, y: top, width, height }: Partial<Rectangle>): Promise<void> {
    return this.send({ left, top, width, height });
  }

  setState(windowState: State): Promise<void> {
    return this.send({ windowState });
  }

  private send(bounds: Partial<Bounds>): Promise<void> {
    return this.session.send('Browser.setWindowBounds', { windowId: this.windowId, bounds });
  }
}
