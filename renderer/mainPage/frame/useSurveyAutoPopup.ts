import { useEffect, useEffectEvent } from 'react';
import { isUserBusy } from '../../foundation/page/freeMoment';
import { readPersistedString, writePersistedString } from '../../foundation/platform/persistedString';

const key = 'hb_survey_auto_popup';
const showAfter = 48 * 60 * 60 * 1000;
const firstCheck = 10_000;
const checkInterval = 60_000;

interface SurveyPopupState {
  firstUseAt: number;
  shownAt?: number;
}

function readState(): SurveyPopupState | undefined {
  try {
    const { firstUseAt, shownAt } = JSON.parse(readPersistedString(key) ?? '');
    if (!Number.isFinite(firstUseAt)) return undefined;
    return { firstUseAt, shownAt: typeof shownAt === 'number' ? shownAt : undefined };
  } catch {
    return undefined;
  }
}

const writeState = (state: SurveyPopupState) => writePersistedString(key, JSON.stringify(state));

/** Whether the survey's time has come. It comes once. */
const isSurveyDue = (state: SurveyPopupState | undefined, now: number): boolean =>
  state !== undefined && state.shownAt === undefined && now - state.firstUseAt >= showAfter;

interface SurveyOptions {
  enabled: boolean;
  url: string;
  open: (url: string) => void;
}

/** Opens the survey once, two days after the client was first used on this machine. */
export function useSurveyAutoPopup({ enabled, url, open }: SurveyOptions): void {
  const openNow = useEffectEvent(open);
  useEffect(() => {
    if (!readState()) writeState({ firstUseAt: Date.now() });
  }, []);

  useEffect(() => {
    if (!enabled) return;
    const check = () => {
      const state = readState();
      if (!state || !isSurveyDue(state, Date.now()) || isUserBusy()) return;
      // First, so that a survey that fails to open doesn't come back every minute.
      writeState({ ...state, shownAt: Date.now() });
      openNow(url);
    };
    const first = setTimeout(check, firstCheck);
    const further = setInterval(check, checkInterval);
    return () => {
      clearTimeout(first);
      clearInterval(further);
    };
  }, [enabled, url]);
}
