import { CircleAlert, CircleHelp, Info, TriangleAlert } from 'lucide-react';
import type { MessageOptions } from '../../types';
import { Button } from './Button';
import { focusFirst } from './focusFirst';

const icons = { info: Info, warning: TriangleAlert, error: CircleAlert, question: CircleHelp };

interface MessageDialogProps {
  options: MessageOptions;
  press(button: number): void;
}

export function MessageDialog({ options, press }: MessageDialogProps) {
  const { type, message, detail, buttons, defaultButton = 0 } = options;
  const Icon = icons[type];
  // The main button stands last, at the right edge.
  const order = buttons.map((_, index) => index).filter(index => index !== defaultButton);
  return (
    <main className="message">
      <Icon className={`message__icon message__icon--${type}`} size={24} aria-hidden />
      <div className="message__text">
        <p className="message__main">{message}</p>
        {detail && <p className="message__detail">{detail}</p>}
      </div>
      <footer className="actions">
        {[...order.reverse(), defaultButton].map(index => (
          <Button
            key={index}
            look={index === defaultButton ? 'main' : 'outline'}
            ref={index === defaultButton ? focusFirst : undefined}
            onClick={() => press(index)}
          >
            {buttons[index]}
          </Button>
        ))}
      </footer>
    </main>
  );
}
