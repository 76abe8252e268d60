import { Button } from './Button';
import type { Texts } from './texts';

interface ReplaceQuestionProps {
  name: string;
  texts: Texts;
  replace(): void;
  close(): void;
}

/** The first button, which has the focus, loses nothing. */
export function ReplaceQuestion({ name, texts, replace, close }: ReplaceQuestionProps) {
  return (
    <dialog className="card" ref={showModal} aria-labelledby="replace-question" onClose={close}>
      <p id="replace-question" className="message__main">
        {texts.replaceQuestion(name)}
      </p>
      <p className="message__detail">{texts.replaceDetail}</p>
      <div className="actions">
        <Button onClick={close}>{texts.cancel}</Button>
        <Button look="danger" onClick={replace}>
          {texts.replace}
        </Button>
      </div>
    </dialog>
  );
}

function showModal(dialog: HTMLDialogElement | null): void {
  dialog?.showModal();
}
