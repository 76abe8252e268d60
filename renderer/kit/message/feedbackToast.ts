import { translate } from '../../foundation/i18n/i18n';
import { nextFrame } from '../nextFrame';
import { KitMessage } from './KitMessage';
import './feedbackToast.css';

/** In milliseconds. */
const shownFor = 2000;
const patience = 300;

interface Progress {
  label: string;
  /** Runs after the target, so that the number doesn't jump. */
  displayed: number;
  target: number;
}

/** The one notice that tells what an action is doing; each text replaces the one before. */
class FeedbackToast {
  private element?: HTMLElement;
  private hideTimer?: ReturnType<typeof setTimeout>;
  private progress?: Progress;
  private stopAnimation?: () => void;

  showText(text: string, sticky: boolean): void {
    this.endProgress();
    this.render(text);
    this.hideLater(sticky);
  }

  showProgress(label: string, percent: number, sticky: boolean): void {
    const target = Math.min(100, Math.max(0, percent));
    const restarts = !this.progress || target < this.progress.target;
    this.progress = { label, target, displayed: restarts ? 0 : this.progress!.displayed };
    this.renderProgress(this.progress);
    this.stopAnimation ??= nextFrame(this.animate);
    this.hideLater(sticky);
  }

  hide(): void {
    clearTimeout(this.hideTimer);
    this.endProgress();
    this.element?.remove();
    this.element = undefined;
  }

  private readonly animate = () => {
    this.stopAnimation = undefined;
    const { progress } = this;
    if (!progress) return;
    const gap = progress.target - progress.displayed;
    if (gap > 0.5) {
      progress.displayed += gap * 0.18;
      this.stopAnimation = nextFrame(this.animate);
    } else {
      progress.displayed = progress.target;
    }
    this.renderProgress(progress);
  };

  private endProgress(): void {
    this.stopAnimation?.();
    this.stopAnimation = undefined;
    this.progress = undefined;
  }

  private hideLater(sticky: boolean): void {
    clearTimeout(this.hideTimer);
    if (!sticky) this.hideTimer = setTimeout(() => this.hide(), shownFor);
  }

  private renderProgress({ label, displayed }: Progress): void {
    this.render(`${label} ${Math.floor(displayed)}%`);
  }

  private render(text: string): void {
    if (!this.element) {
      // They stand in the same place.
      KitMessage.closeAll();
      this.element = createElement();
    }
    this.element.firstElementChild!.textContent = text;
  }
}

function createElement(): HTMLElement {
  const element = document.createElement('div');
  element.className = 'lu-message lu-is-info vd-feedback-toast';
  // Without it an open dialog hides the toast from screen readers.
  element.ariaLive = 'polite';
  const text = document.createElement('span');
  text.className = 'lu-message__text';
  element.append(text);
  document.body.append(element);
  return element;
}

const toast = new FeedbackToast();

/** A sticky text stays until the next one. */
export const showFeedbackToast = (text: string, sticky = false) => toast.showText(text, sticky);

export const showProgressToast = (label: string, percent: number, sticky = false) =>
  toast.showProgress(label, percent, sticky);

/** Whoever waits longer is told that something happens. Answers what ends it. */
export function showWaiting(): () => void {
  let isShown = false;
  const timer = setTimeout(() => {
    isShown = true;
    toast.showText(translate('处理中...'), true);
  }, patience);
  return () => {
    clearTimeout(timer);
    if (isShown) toast.hide();
  };
}

/** For what takes a while with a slow service, and shows nowhere else. */
export const tellWaiting = <Result>(work: Promise<Result>): Promise<Result> => work.finally(showWaiting());

/** Replaces every notice that is still shown. */
export function showToast(text: string, duration = shownFor): void {
  toast.hide();
  KitMessage.closeAll();
  KitMessage.info(text, duration);
}

/** What didn't work, in place of every notice that is still shown, and for as long as it takes to read. */
export function showFailure(text: string): void {
  toast.hide();
  KitMessage.closeAll();
  KitMessage.error(text, shownFor + readingTime(text));
}

/** A Chinese sign is as much as three letters. */
function readingTime(text: string): number {
  const signs = text.match(/\p{Script=Han}/gu)?.length ?? 0;
  return 200 * signs + 70 * (text.length - signs);
}
