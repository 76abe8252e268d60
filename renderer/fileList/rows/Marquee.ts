import { edgeScrollStep } from './edgeScroll';
import { type Box, boxOf, hasSameIds, idsUnder, type Point } from './marqueeGeometry';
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
  /** Also of cards that a long list has taken away since: the band still lies over their place. */
  private readonly cards = new Map<string, Box>();
  private areCardsKnown = false;
  private hasMoved = false;
  private covered: ReadonlySet<string> = new Set();
  private reported: ReadonlySet<string> = this.covered;
  private lastReport = 0;

  constructor(
    private readonly list: HTMLElement,
    press: MouseEvent,
    private readonly onChange: (ids: ReadonlySet<string>) => void,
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

  /** The rows stand elsewhere now. */
  forgetCards(): void {
    this.cards.clear();
    this.areCardsKnown = false;
  }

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
    const changes = new MutationObserver(() => {
      this.areCardsKnown = false;
    });
    changes.observe(this.list, { childList: true, subtree: true });
    const sizes = new ResizeObserver(() => this.forgetCards());
    sizes.observe(this.list);
    const { signal } = this.ending;
    const scrolled = () => {
      this.hasMoved = true;
    };
    this.list.addEventListener('scroll', scrolled, { signal, passive: true });
    signal.addEventListener('abort', () => {
      changes.disconnect();
      sizes.disconnect();
    });
    this.step();
  }

  private readonly step = (): void => {
    if (this.ending.signal.aborted) return;
    this.list.scrollTop += edgeScrollStep(this.pointer.y, this.list.getBoundingClientRect());
    this.look();
    if (performance.now() - this.lastReport >= reportSpacing) this.report();
    requestAnimationFrame(this.step);
  };

  private readonly release = (): void => {
    if (this.isDrawn) {
      this.look();
      this.report();
      this.swallowClick();
    }
    this.stop();
  };

  private look(): void {
    if (!this.hasMoved && this.areCardsKnown) return;
    const { scrollWidth, scrollHeight } = this.list;
    const { x, y } = this.inContent(this.pointer);
    const to = {
      x: Math.min(Math.max(x, 0), scrollWidth),
      y: Math.min(Math.max(y, 0), scrollHeight),
    };
    const box = boxOf(this.from, to);
    Object.assign(this.band.style, {
      left: `${box.left}px`,
      top: `${box.top}px`,
      width: `${box.right - box.left}px`,
      height: `${box.bottom - box.top}px`,
    });
    if (!this.areCardsKnown) this.measureCards();
    this.covered = idsUnder(box, this.cards);
    this.hasMoved = false;
  }

  private measureCards(): void {
    for (const card of this.list.querySelectorAll<HTMLElement>('[data-row-id]')) {
      const { left, top, right, bottom } = card.getBoundingClientRect();
      const start = this.inContent({ x: left, y: top });
      const end = this.inContent({ x: right, y: bottom });
      this.cards.set(card.dataset.rowId!, boxOf(start, end));
    }
    this.areCardsKnown = true;
  }

  private report(): void {
    if (hasSameIds(this.covered, this.reported)) return;
    this.reported = this.covered;
    this.lastReport = performance.now();
    this.onChange(this.covered);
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
