import { useEffect, useState } from 'react';
import { flushSync } from 'react-dom';
import { isPageCovered } from './blockingOverlay';
import { isEditable } from './useRefreshShortcut';

/** Whether something that opens by itself would take the keys from what the user is doing. */
export const isUserBusy = () => isPageCovered() || isEditable(document.activeElement);

const quietFor = 1000;
const signsOfLife = ['keydown', 'pointerdown', 'pointermove', 'dragover'];

/**
 * Whether the time has come for something that nobody has asked for. Such things come one after the other, and not when
 * the next click or key is already on its way to something else.
 */
export function useFreeMoment(isWaiting: boolean): boolean {
  const [hasCome, setCome] = useState(false);
  useEffect(() => {
    if (!isWaiting) return;
    let timer: ReturnType<typeof setTimeout>;
    const stop = () => {
      clearTimeout(timer);
      for (const sign of signsOfLife) removeEventListener(sign, wait, true);
    };
    const wait = () => {
      clearTimeout(timer);
      timer = setTimeout(look, quietFor);
    };
    const look = () => {
      if (isUserBusy()) return wait();
      stop();
      // At once: whatever else waits has to find the page covered.
      flushSync(() => setCome(true));
    };
    for (const sign of signsOfLife) addEventListener(sign, wait, true);
    wait();
    return () => {
      stop();
      setCome(false);
    };
  }, [isWaiting]);
  return isWaiting && hasCome;
}

/** Whether the user is in the middle of a text. A click or key that goes elsewhere ends that. */
function useIsWriting(): boolean {
  const [isWriting, setWriting] = useState(false);
  useEffect(() => {
    // Those of checkboxes are plain events.
    const write = (event: Event) => event instanceof InputEvent && setWriting(true);
    const press = ({ target }: Event) => isEditable(target as Element) || setWriting(false);
    const release = () => isEditable(document.activeElement) || setWriting(false);
    const listeners = { click: press, drop: press, keyup: release };
    for (const [type, listener] of Object.entries(listeners)) addEventListener(type, listener, true);
    // Last of all: a page that is drawn before the field's own listener has run puts the old text back.
    addEventListener('input', write);
    return () => {
      removeEventListener('input', write);
      for (const [type, listener] of Object.entries(listeners)) removeEventListener(type, listener, true);
    };
  }, []);
  return isWriting;
}

/** Whether the time has come for a question that follows from what the user has begun: at once, but in no text. */
export function usePauseInWriting(isWaiting: boolean): boolean {
  const isWriting = useIsWriting();
  const [hasCome, setCome] = useState(false);
  if (hasCome !== isWaiting && !(isWaiting && isWriting)) setCome(isWaiting);
  return isWaiting && hasCome;
}
