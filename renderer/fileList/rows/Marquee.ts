import { edgeScrollStep } from './edgeScroll';
import { type Box, boxOf, type Point } from './marqueeGeometry';
import './Marquee.css';

/** The pointer may tremble so far, in pixels, and it is still a click. */
const threshold = 4;
const reportSpacing = 100;

/**
 * One drag over a list, from the press to the release, that draws a band and tells which rows or cards it covers. All
 * places count from the top of the list's content, so that scrolling makes the band longer.
 */
export class Marquee {
  private readonly ending = new AbortController();
  private readonly band = document.createElement('div');
  private readonly from: Point;
  private pointer: Point;
  /** As long as nobody has asked what lies under it. */
  private newBox: Box | undefined;
  private hasMoved = false;
  private reported: ReadonlySet<string> = new Set();
  private lastReport = 0;

  constructor(
    private readonly list: HTMLElement,
    press: MouseEvent,
    private readonly needs: {
      idsUnder: (band: Box) => ReadonlySet<string>;
      onChange: (ids: ReadonlySet<string>) => void;
    },
  ) {
    this.pointer = { x: press.clientX, y: press.clientY };
    this.from = this.inContent(this.pointer);
    this.band.className = 'marquee';
    const { signal } = this.ending;
    window.addEventListener('mousemove', this.move, { signal });
    window.addEventListener('mouseup', this.release, { signal });
    window.addEventListener('blur', this.release, { signal });
  }

  get isDrawn(): boolean {
    return this.band.isConnected;
  }

  /** Other rows may lie under the band now. */
  readonly lookAgain = (): void => {
    this.hasMoved = true;
  };

  stop(): void {
    this.ending.abort();
    this.band.remove();
  }

  private readonly move = ({ clientX: x, clientY: y, buttons }: MouseEvent): void => {
    // A scroll bar keeps the release of its own press for itself.
    if (!buttons) {
      this.release();
      return;
    }
    const isFar = Math.max(Math.abs(x - this.pointer.x), Math.abs(y - this.pointer.y)) >= threshold;
    if (!this.isDrawn && !isFar) return;
    this.pointer = { x, y };
    this.hasMoved = true;
    if (!this.isDrawn) this.start();
  };

  private start(): void {
    this.list.append(this.band);
    const { signal } = this.ending;
    this.list.addEventListener('scroll', this.lookAgain, { signal, passive: true });
    this.step();
  }

  private readonly step = (): void => {
    if (this.ending.signal.aborted) return;
    this.list.scrollTop += edgeScrollStep(this.pointer.y, this.list.getBoundingClientRect());
    this.draw();
    if (performance.now() - this.lastReport >= reportSpacing) this.report();
    requestAnimationFrame(this.step);
  };

  private readonly release = (): void => {
    if (this.isDrawn) {
      // The list may have scrolled since the last frame.
      this.lookAgain();
      this.draw();
      this.report();
      this.swallowClick();
    }
    this.stop();
  };

  private draw(): void {
    if (!this.hasMoved) return;
    const { scrollWidth, scrollHeight } = this.list;
    const { x, y } = this.inContent(this.pointer);
    const to = {
      x: Math.min(Math.max(x, 0), scrollWidth),
      y: Math.min(Math.max(y, 0), scrollHeight),
    };
    const box = boxOf(this.from, to);
    this.newBox = box;
    Object.assign(this.band.style, {
      left: `${box.left}px`,
      top: `${box.top}px`,
      width: `${box.right - box.left}px`,
      height: `${box.bottom - box.top}px`,
    });
    this.hasMoved = false;
  }

  private report(): void {
    if (!this.newBox) return;
    const ids = this.needs.idsUnder(this.newBox);
    this.newBox = undefined;
    if (ids.size === this.reported.size && [...ids].every(id => this.reported.has(id))) return;
    this.reported = ids;
    this.lastReport = performance.now();
    this.needs.onChange(ids);
  }

  /** The release makes a click, which would select or open what lies there. */
  private swallowClick(): void {
    const swallow = (event: MouseEvent) => event.stopPropagation();
    window.addEventListener('click', swallow, { capture: true });
    setTimeout(() => window.removeEventListener('click', swallow, { capture: true }));
  }

  private inContent({ x, y }: Point): Point {
    const { left, top } = this.list.getBoundingClientRect();
    return { x: x - left + this.list.scrollLeft, y: y - top + this.list.scrollTop };
  }
}
