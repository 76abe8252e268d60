import type { KeyPress } from '../types';

export interface Accelerator {
  /** Such as "CommandOrControl+Shift+R"; "Plus" is that key with and without Shift. */
  key: string;
  press(): void;
}

/** The keys of the application's menu. They work in every page, as no menu is drawn that could take them. */
export class Keys {
  private accelerators: Accelerator[] = [];

  setAccelerators(accelerators: Accelerator[]): void {
    this.accelerators = accelerators;
  }

  press(pressed: KeyPress): void {
    for (const { key, press } of this.accelerators) if (matches(key, pressed)) press();
  }
}

function matches(accelerator: string, { key, shift, control, alt, meta }: KeyPress): boolean {
  const parts = accelerator.split('+');
  const letter = parts.pop()!.toLowerCase();
  const wants = (...names: string[]) => parts.some(part => names.includes(part));
  const isKey =
    letter === 'plus' ? key === '+' || key === '=' : key.toLowerCase() === letter && shift === wants('Shift');
  return (
    isKey &&
    control === wants('CommandOrControl', 'Control') &&
    alt === wants('Alt') &&
    meta === wants('Command', 'Meta')
  );
}
