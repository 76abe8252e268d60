import type { Rectangle, ShellView } from '../types';
import type { Frames } from './frames';
import { FramePage } from './page';
import type { Target } from './target';

interface ViewNeeds {
  content: 'own' | 'outside';
  level: number;
  /** The frame page's. */
  target: Promise<Target>;
  frames: Promise<Frames>;
  pagesFolder: string;
  highestLevel(): number;
  /** The view shall have the focus. */
  focused(): void;
  removed(): void;
}

/**
 * An iframe in the frame page. All files share one origin, so a file from outside the application could reach the
 * bridge in the view beside it: it is shown in a sandbox without an origin.
 */
export class FrameView implements ShellView {
  readonly page: FramePage;
  visible = true;
  bounds: Rectangle | null = null;
  level: number;
  /** The iframe, as the browser's handle of it. */
  private element: Promise<string>;

  constructor(private readonly needs: ViewNeeds) {
    this.level = needs.level;
    this.page = new FramePage(
      needs.content,
      {
        window: needs.target,
        beforeLoad: url => this.call('setSandbox', sandboxFor(url, needs.pagesFolder)),
        focus: () => {
          needs.focused();
          this.takeFocus();
        },
        setZoom: factor => this.do('setZoom', factor),
        remove: () => this.remove(),
      },
      needs.pagesFolder,
    );
    this.element = this.add();
    this.element.catch(() => {}); // the window is gone, and says so itself
    this.do('setLevel', this.level);
  }

  /** Puts the view into a frame page that has lost everything and is loaded anew. */
  restore(frameLoaded: Promise<void>): void {
    this.element = frameLoaded.then(() => this.add());
    this.element.catch(() => {});
    this.do('setLevel', this.level);
    this.do('setBounds', this.bounds);
    this.do('setVisible', this.visible);
    this.do('setZoom', this.page.zoom);
    this.page.moveToNextFrame();
  }

  setBounds(bounds: Rectangle | null): void {
    this.bounds = bounds;
    this.do('setBounds', bounds);
  }

  setVisible(visible: boolean): void {
    this.visible = visible;
    this.do('setVisible', visible);
  }

  /** Of its window, which needn't have the system's. */
  takeFocus(): void {
    this.do('focus');
  }

  raise(): void {
    this.level = this.needs.highestLevel() + 1;
    this.do('setLevel', this.level);
  }

  remove(): void {
    if (this.page.destroyed) return;
    this.page.end();
    this.needs.removed();
    this.do('remove');
  }

  private async add(): Promise<string> {
    const [{ session }, frames] = await Promise.all([this.needs.target, this.needs.frames]);
    const { result } = await session.send<{ result: { objectId: string } }>('Runtime.evaluate', {
      expression: 'views.add()',
    });
    const { node } = await session.send<{ node: { frameId: string } }>('DOM.describeNode', result);
    frames.assign(node.frameId, this.page);
    return result.objectId;
  }

  private do(method: string, argument?: unknown): void {
    void this.call(method, argument).catch(() => {}); // the window is gone
  }

  /** One of the functions in `page/frame.ts`. */
  private async call(method: string, argument?: unknown): Promise<void> {
    const [{ session }, objectId] = await Promise.all([this.needs.target, this.element]);
    await session.send('Runtime.callFunctionOn', {
      objectId,
      functionDeclaration: `function (method, argument) { views[method](this, argument) }`,
      arguments: [{ value: method }, { value: argument }],
    });
  }
}

function sandboxFor(url: string, pagesFolder: string): string | null {
  if (url.startsWith(pagesFolder)) return null;
  const allowed = 'allow-scripts allow-forms allow-modals';
  return /^https?:/.test(url) ? `${allowed} allow-same-origin` : allowed;
}
