const hasOtherCapitals = (text: string) =>
  [...text].some(letter => letter > '\x7f' && letter.toLowerCase() !== letter.toUpperCase());

/** The SQL for a column that holds the text, in any case. Its `@pattern` is {@link patternOf}. */
export function holds(column: string, text: string): string {
  // SQLite knows capitals of ASCII only, and is four times as fast without ours.
  const searched = hasOtherCapitals(text) ? `lower_case(${column})` : column;
  return `${searched} LIKE @pattern ESCAPE '\\'`;
}

export const patternOf = (text: string): string => `%${text.toLowerCase().replace(/[\\%_]/g, '\\$&')}%`;
