const sgr = (code: number) => `\u001b[${code}m`;

export const reset = sgr(0);
export const bold = sgr(1);
export const dim = sgr(2);
export const red = sgr(31);
export const green = sgr(32);
export const yellow = sgr(33);
export const blue = sgr(34);
export const magenta = sgr(35);
export const cyan = sgr(36);
export const grey = sgr(90);

export function withoutColours(text: string): string {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: colours begin with one
  return text.replace(/\u001b\[[\d;]*m/g, '');
}
