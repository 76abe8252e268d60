import { translate } from '../../foundation/i18n/i18n';
import { Field, Input, Loading, RetryButton, Select } from '../../kit';
import type { SafeQuestions } from './useSafeQuestions';

interface QuestionFieldsProps extends SafeQuestions {
  labels: [first: string, second: string];
  readOnly: boolean;
}

/** Two questions to choose, each with its answer. */
export function QuestionFields({ labels, loaded, load, choices, choose, readOnly }: QuestionFieldsProps) {
  if (loaded.state === 'loading') return <Loading text={translate('加载中...')} />;
  if (loaded.state === 'failed') {
    return (
      <div className="lu-form__line" role="alert">
        {loaded.error}
        <RetryButton size="small" onRetry={load} />
      </div>
    );
  }
  return choices.map((choice, index) => {
    const { stepId, quesId, answer } = choice;
    const label = labels[index]!;
    const questions = loaded.questions.filter(question => question.stepId === stepId);
    return (
      <Field isGroup key={stepId} label={label}>
        <Select
          label={label}
          options={questions.map(({ quesId, question }) => ({ value: quesId, label: question }))}
          value={quesId}
          disabled={readOnly}
          chooseOnArrow
          onChange={quesId => choose({ ...choice, quesId })}
        />
        <Input
          aria-label={questions.find(question => question.quesId === quesId)?.question}
          autoFocus={index === 0}
          placeholder={translate('请输入答案')}
          value={answer}
          readOnly={readOnly}
          onChange={answer => choose({ ...choice, answer })}
        />
      </Field>
    );
  });
}
