import { useEffect, useEffectEvent, useState } from 'react';
import { messageOf } from '../../foundation/errors';
import { translate } from '../../foundation/i18n/i18n';
import type { SafeAnswer, SafeQuestion } from '../records';
import { useSafeBox } from '../service/useSafeBox';

type Loaded =
  | { state: 'loading' }
  | { state: 'failed'; error: string }
  | { state: 'shown'; questions: readonly SafeQuestion[] };

export type SafeQuestions = ReturnType<typeof useSafeQuestions>;

const steps = [1, 2];

/** The questions that an owner can choose from, one of each step, and what was answered. */
export function useSafeQuestions() {
  const { loadQuestions } = useSafeBox();
  const [loaded, setLoaded] = useState<Loaded>({ state: 'loading' });
  const [choices, setChoices] = useState<readonly SafeAnswer[]>([]);

  const load = async () => {
    setLoaded({ state: 'loading' });
    try {
      const questions = (await loadQuestions.runOrThrow())?.questions ?? [];
      const firstOfEach = steps.flatMap(step => questions.find(({ stepId }) => stepId === step) ?? []);
      // Nobody could prove anything later by the answer to a question that doesn't exist.
      if (firstOfEach.length < steps.length) throw new Error();
      setChoices(firstOfEach.map(({ stepId, quesId }) => ({ stepId, quesId, answer: '' })));
      setLoaded({ state: 'shown', questions });
    } catch (error) {
      setLoaded({ state: 'failed', error: messageOf(error) || translate('获取安全问题失败') });
    }
  };
  const start = useEffectEvent(() => void load());
  useEffect(() => start(), []);

  return {
    loaded,
    load,
    choices,
    choose: (changed: SafeAnswer) =>
      setChoices(before => before.map(choice => (choice.stepId === changed.stepId ? changed : choice))),
    /** For the service, as soon as all are answered. */
    answers: (): SafeAnswer[] | undefined => {
      const answers = choices.map(choice => ({ ...choice, answer: choice.answer.trim() }));
      return answers.length === steps.length && answers.every(({ answer }) => answer) ? answers : undefined;
    },
  };
}
