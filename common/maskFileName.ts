/** Enough of a name for its owner to know it again. */
export function maskFileName(name: string): string {
  const dot = name.lastIndexOf('.');
  const [base, extension] = dot > 0 ? [name.slice(0, dot), name.slice(dot)] : [name, ''];
  // Half an emoji can't be encoded.
  const characters = [...base];
  if (characters.length <= 2) return `*${extension}`;
  const shown = characters.length <= 4 ? 1 : 2;
  return [...characters.slice(0, shown), '***', ...characters.slice(-shown), extension].join('');
}
