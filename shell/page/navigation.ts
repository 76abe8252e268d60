import type { Connection } from './connection';
import type { Leaving } from './leaving';

interface NavigateEvent extends Event {
  readonly destination: { readonly url: string; readonly sameDocument: boolean };
  readonly formData: FormData | null;
}

/** Lets the host judge where the page wants to go, and keeps it from opening windows. */
export function guardNavigation(connection: Connection, leaving: Leaving): void {
  const { navigation } = window as unknown as { navigation?: EventTarget };
  navigation?.addEventListener('navigate', event => {
    const { destination, formData, cancelable } = event as NavigateEvent;
    if (destination.sameDocument || leaving.isOrdered) return;
    if (!cancelable) {
      leaving.leave();
      return;
    }
    const { url } = destination;
    try {
      if (connection.ask({ kind: 'navigation', url })) leaving.leave();
      else event.preventDefault();
    } catch {
      // The page's content policy forbids the question. The host judges later and goes there itself; a form it
      // could not send again.
      if (formData) leaving.leave();
      else {
        event.preventDefault();
        connection.tell({ kind: 'navigation', url });
      }
    }
  });

  window.open = url => {
    if (url) connection.tell({ kind: 'window', url: new URL(url, document.baseURI).href });
    return null;
  };
  for (const type of ['click', 'auxclick'] as const)
    window.addEventListener(
      type,
      () => window.addEventListener(type, event => followLink(connection, event), { once: true }),
      true,
    );
  if (location.protocol === 'data:')
    window.addEventListener('submit', event => followButton(connection, event));
}

/**
 * Where no page takes a dropped file or link, the browser would show it in place of the whole window. Text may fall into
 * a field.
 */
export function refuseDrops(): void {
  const refuse = (event: DragEvent) => {
    const isOfFiles = event.dataTransfer?.types.includes('Files');
    if (event.defaultPrevented || (!isOfFiles && isField(event.composedPath()[0]))) return;
    event.preventDefault();
    if (event.dataTransfer) event.dataTransfer.dropEffect = 'none';
  };
  for (const type of ['dragover', 'drop'] as const)
    window.addEventListener(type, () => window.addEventListener(type, refuse, { once: true }), true);
}

const isField = (target?: EventTarget): boolean =>
  target instanceof HTMLElement && (target.isContentEditable || target.matches('input, textarea'));

/** In a page of the host's own making. A link would show its address in the window's corner. */
function followButton(connection: Connection, event: SubmitEvent): void {
  const { submitter } = event;
  if (!(submitter instanceof HTMLButtonElement && submitter.hasAttribute('formaction'))) return;
  event.preventDefault();
  connection.tell({ kind: 'navigation', url: submitter.formAction });
}

function followLink(connection: Connection, event: MouseEvent): void {
  // The menu's button, and those that lead back and forth.
  if (event.button > 1) return;
  const link = event.composedPath().find(node => node instanceof HTMLAnchorElement && node.href);
  if (event.defaultPrevented || !(link instanceof HTMLAnchorElement)) return;
  const target = link.target || document.querySelector<HTMLBaseElement>('base[target]')?.target || '_self';
  const newWindow =
    event.button === 1 ||
    event.ctrlKey ||
    event.shiftKey ||
    event.metaKey ||
    !/^_(self|top|parent)$/i.test(target);
  if (newWindow) {
    event.preventDefault();
    connection.tell({ kind: 'window', url: link.href });
  } else if (location.protocol === 'data:' && !link.getAttribute('href')!.startsWith('#')) {
    // Documents without an origin get no `navigate` event.
    event.preventDefault();
    connection.tell({ kind: 'navigation', url: link.href });
  }
}
