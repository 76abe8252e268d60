/** A code after something was typed into one of its boxes; nothing when that holds no letter or digit. */
export function withTyped(code: string, place: number, typed: string, length: number): string | undefined {
  const character = typed
    .match(/[0-9a-z]/gi)
    ?.at(-1)
    ?.toLowerCase();
  return character && (code.slice(0, place) + character + code.slice(place + 1)).slice(0, length);
}

export const withoutCharacter = (code: string, place: number): string =>
  code.slice(0, place) + code.slice(place + 1);
