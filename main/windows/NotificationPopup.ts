import { readFile, stat } from 'node:fs/promises';
import path from 'node:path';
import { channels } from '../../bridge/channels';
import { giveUpAfter } from '../../common/limit';
import type { CardRectangle, NotificationCard, PopupNotification } from '../../common/notification';
import type { Stop } from '../../shell/signal';
import type { Rectangle, Shell, ShellWindow } from '../../shell/types';
import type { BridgeRegistry } from '../bridge/registry';
import { tellPages } from '../bridge/tellPages';
import type { DeepLinks } from '../lifecycle/DeepLinks';
import { guardNavigation } from './guardNavigation';
import type { PageAddresses } from './PageAddresses';
import type { SystemBrowser } from './SystemBrowser';

const width = 372;
const margin = 12;
const firstHeight = 100;
const leastHeight = 80;
const mostCards = 5;
/** As the page draws them. */
const cardRadius = 12;
const cardColour = '#ffffff';
const defaultDurationMs = 5000;
const graceMs = 3000;
const thumbTypes: Record<string, string> = {
  '.jpg': 'jpeg',
  '.jpeg': 'jpeg',
  '.png': 'png',
  '.gif': 'gif',
  '.webp': 'webp',
  '.bmp': 'bmp',
};
const largestThumb = 8 * 1024 * 1024;
const aborted = -3;

/**
 * Desktop notifications: cards at the bottom right, above other windows. The window is cut to the cards, so that
 * between them the mouse reaches what lies beneath.
 */
export class NotificationPopup {
  private window: ShellWindow | null = null;
  /** Shows run one after another. */
  private shows: Promise<void> = Promise.resolve();
  /** When the last card's time is over; a page that still stands then has stopped answering. */
  private contentDeadline = 0;
  private stopDeadline: Stop = () => {};
  private resizes = 0;

  constructor(
    private readonly needs: {
      shell: Shell;
      browser: SystemBrowser;
      registry: BridgeRegistry;
      pages: PageAddresses;
      icon: string;
      deepLinks: DeepLinks;
    },
  ) {}

  init(): void {
    const { registry, deepLinks } = this.needs;
    registry.listen(channels.notification.action, (page, action) => {
      if (!this.window || page !== this.window.page) return;
      if (action?.type === 'resize') {
        void this.applyResize(Number(action.height), Number(action.count), action.rects).catch(() => {});
      } else if (action?.type === 'click') {
        deepLinks.focusMainWindow();
        this.broadcastClick(String(action.id));
      }
    });
  }

  isNotificationWindow(window: ShellWindow): boolean {
    return window === this.window;
  }

  show(notification: PopupNotification): void {
    // A lost card is not worth a message; the next one starts afresh.
    this.shows = this.shows.then(() => this.showNow(notification)).catch(() => {});
  }

  private async showNow({ thumbPath, ...notification }: PopupNotification): Promise<void> {
    const { page } = await this.ensureWindow();
    const icon = notification.icon ?? (await readThumbAsDataUrl(thumbPath));
    const duration = notification.duration ?? defaultDurationMs;
    const card: NotificationCard = { ...notification, icon, duration };
    if (page.destroyed) return;
    this.needs.registry.push(page, channels.notification.render, card);
    this.extendDeadline(duration > 0 ? Date.now() + duration + graceMs : Number.POSITIVE_INFINITY);
  }

  /** Answers when the window's page listens. */
  private async ensureWindow() {
    const { shell, browser, pages, icon } = this.needs;
    const present = this.window?.page;
    if (present && !present.destroyed) return { page: present };
    const place = await this.placeFor(firstHeight);
    const window = shell.windows.create({
      ...place,
      position: place,
      title: 'Harbel',
      icon,
      background: cardColour,
      resizable: false,
      minimizable: false,
      maximizable: false,
      fullScreenable: false,
      content: 'own',
      popup: true,
    });
    const page = window.page!;
    this.window = window;
    window.closed.once(() => {
      if (this.window === window) this.forgetWindow();
    });
    const loaded = new Promise<void>((resolve, reject) => {
      page.loaded.once(resolve);
      page.closed.once(() => reject(new Error('The notification page is gone')));
      page.loadFailed.on(({ code, description }) => {
        if (code === aborted) return;
        this.disposeWindow(window);
        reject(new Error(description));
      });
    });
    page.closed.once(() => this.disposeWindow(window));
    guardNavigation(browser, page);
    page.load(pages.of('notification'));
    await loaded;
    return { page };
  }

  private async placeFor(height: number): Promise<Rectangle> {
    const area = await this.needs.shell.system.workArea();
    const fitting = Math.min(Math.max(Math.ceil(height), leastHeight), area.height - 2 * margin);
    return {
      x: area.x + area.width - width - margin,
      y: area.y + area.height - fitting - margin,
      width,
      height: fitting,
    };
  }

  private async applyResize(height: number, count: number, rects: unknown): Promise<void> {
    const { window } = this;
    const turn = ++this.resizes;
    if (!window || window.destroyed) return;
    if (!(count > 0 && height > 0)) {
      this.forgetDeadline();
      window.setShape([]);
      window.hide();
      return;
    }
    const place = await this.placeFor(height);
    // Cards that go together tell of each change: the window must not come back for an earlier one.
    if (window.destroyed || turn !== this.resizes) return;
    window.setBounds(place);
    window.setShape(cardRectangles(rects), cardRadius);
    if (!window.visible) window.showInactive();
  }

  private extendDeadline(until: number): void {
    this.contentDeadline = Math.max(this.contentDeadline, until);
    this.stopDeadline();
    // One of its cards stays until somebody closes it.
    if (this.contentDeadline === Number.POSITIVE_INFINITY) return;
    this.stopDeadline = giveUpAfter(this.contentDeadline - Date.now(), () => {
      if (this.window) this.disposeWindow(this.window);
    });
  }

  private forgetDeadline(): void {
    this.stopDeadline();
    this.contentDeadline = 0;
  }

  private forgetWindow(): void {
    this.window = null;
    this.forgetDeadline();
  }

  private disposeWindow(window: ShellWindow): void {
    if (this.window === window) this.forgetWindow();
    if (!window.destroyed) window.destroy();
  }

  private broadcastClick(tag: string): void {
    const { shell, registry } = this.needs;
    tellPages({ app: shell.app, registry }, channels.notification.eventBroadcast, { type: 'click', tag });
  }
}

/** The cards that can be seen and clicked; what is no rectangle is none. */
function cardRectangles(rects: unknown): CardRectangle[] {
  if (!Array.isArray(rects)) return [];
  return rects.slice(0, mostCards).filter(rect => {
    const sides = [rect?.x, rect?.y, rect?.width, rect?.height];
    return sides.every(side => Number.isFinite(side) && side >= 0) && rect.width > 0 && rect.height > 0;
  });
}

async function readThumbAsDataUrl(file: string | undefined): Promise<string | undefined> {
  // `extname` knows that a name such as ".jpg" has no ending.
  const type = file && thumbTypes[path.extname(file).toLowerCase()];
  if (!type) return undefined;
  try {
    const about = await stat(file);
    if (!about.isFile() || about.size > largestThumb) return undefined;
    return `data:image/${type};base64,${(await readFile(file)).toString('base64')}`;
  } catch {
    return undefined;
  }
}
