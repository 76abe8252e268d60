import { type KeyboardEvent, useState } from 'react';
import { Button } from './Button';
import { focusName } from './focusFirst';
import type { Texts } from './texts';

interface NewFolderProps {
  texts: Texts;
  create(name: string): void;
  close(): void;
}

export function NewFolder({ texts, create, close }: NewFolderProps) {
  const [name, setName] = useState(texts.newFolder);
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key === 'Escape') close();
    else if (event.key === 'Enter' && name.trim()) create(name);
    else return;
    event.preventDefault();
  };
  return (
    <div className="new-folder">
      <input
        className="field__box"
        aria-label={texts.newFolder}
        value={name}
        ref={focusName}
        onChange={event => setName(event.target.value)}
        onKeyDown={onKeyDown}
      />
      <Button onClick={close}>{texts.cancel}</Button>
      <Button disabled={!name.trim()} onClick={() => create(name)}>
        {texts.create}
      </Button>
    </div>
  );
}
