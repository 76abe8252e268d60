import type { Rectangle, ShellView } from '../types';
import { Deferred } from './deferred';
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
  /** Until a page is loaded there is no iframe. */
  private firstAddress = new Deferred<string>();
  private hasBegun = false;
  /** The iframe, as the browser's handle of it. */
  private element: Promise<string>;

  constructor(private readonly needs: ViewNeeds) {
    this.level = needs.level;
    this.page = new FramePage(
      needs.content,
      {
        window: needs.target,
        begin: url => this.begin(url),
        beforeLoad: url => this.call('setSandbox', this.sandboxFor(url)),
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
    this.firstAddress = new Deferred();
    this.hasBegun = false;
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

  /**
   * The iframe is made with the first of the application's own documents: an empty one before it takes time. Others are
   * loaded by the browser, or their site would see that a file shows it.
   */
  private begin(url: string): boolean {
    if (this.hasBegun) return false;
    this.hasBegun = true;
    const isOwn = this.needs.content === 'own';
    this.firstAddress.resolve(isOwn ? url : 'about:blank');
    return isOwn;
  }

  private async add(): Promise<string> {
    const [{ session }, frames, address] = await Promise.all([
      this.needs.target,
      this.needs.frames,
      this.firstAddress.promise,
    ]);
    frames.assignNext(session, this.page);
    const sandbox = this.sandboxFor(address);
    const { result } = await session.send<{ result: { objectId: string } }>('Runtime.evaluate', {
      expression: `views.add(${JSON.stringify(address)}, ${JSON.stringify(sandbox)})`,
    });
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

  /** What the host made in memory has no origin by itself. */
  private sandboxFor(url: string): string | null {
    const { content, pagesFolder } = this.needs;
    if (url.startsWith(pagesFolder) || (content === 'own' && url.startsWith('data:'))) return null;
    const allowed = 'allow-scripts allow-forms allow-modals';
    return /^https?:/.test(url) ? `${allowed} allow-same-origin` : allowed;
  }
}
