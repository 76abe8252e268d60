import type { Rectangle } from '../types';

const loaded = new WeakSet<HTMLIFrameElement>();

/** The views of a window without a page of its own. The host calls this over the debugging pipe. */
const views = {
  add(address: string, sandbox: string | null): HTMLIFrameElement {
    const view = document.createElement('iframe');
    view.addEventListener('load', () => loaded.add(view), { once: true });
    views.setSandbox(view, sandbox);
    view.src = address;
    return document.body.appendChild(view);
  },
  /** Null: the view follows the window's size. */
  setBounds(view: HTMLIFrameElement, bounds: Rectangle | null): void {
    const { x = 0, y = 0 } = bounds ?? {};
    // Its zoom makes the view itself larger, too.
    const length = (pixels: number) => `calc(${pixels}px / var(--zoom, 1))`;
    Object.assign(view.style, {
      left: length(x),
      top: length(y),
      width: bounds ? length(bounds.width) : '100%',
      height: bounds ? length(bounds.height) : '100%',
    });
  },
  /** Not `display`, which would lose the scroll positions. */
  setVisible(view: HTMLIFrameElement, visible: boolean): void {
    view.style.visibility = visible ? 'visible' : 'hidden';
  },
  setLevel(view: HTMLIFrameElement, level: number): void {
    view.style.zIndex = String(level);
  },
  /** What the next document in the view may do; null: everything. */
  setSandbox(view: HTMLIFrameElement, allowed: string | null): void {
    if (allowed === null) view.removeAttribute('sandbox');
    else view.setAttribute('sandbox', allowed);
  },
  setZoom(view: HTMLIFrameElement, factor: number): void {
    view.style.zoom = String(factor);
    view.style.setProperty('--zoom', String(factor));
  },
  focus(view: HTMLIFrameElement): void {
    // Its first document would keep the window that somebody has spoken to before.
    if (!loaded.has(view)) {
      view.focus();
      return;
    }
    // Not the element's own: that one does nothing while the element counts as focused though another view has the
    // keys, and leaving it first would take the focus from a field in which somebody types.
    // A page of the service in the view that had the keys gets them back.
    const focused = view.contentDocument?.activeElement;
    (focused?.tagName === 'IFRAME' ? (focused as HTMLIFrameElement) : view).contentWindow?.focus();
  },
  remove(view: HTMLIFrameElement): void {
    view.remove();
  },
};

Object.assign(globalThis, { views });
