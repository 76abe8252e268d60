export interface TextPiece {
  text: string;
  isMarked: boolean;
}

/** Cuts a text around each place where the keyword stands, in any case. */
export function highlightKeyword(text: string, keyword: string): TextPiece[] {
  if (!text || !keyword) return [{ text, isMarked: false }];
  const plain = keyword.replace(/[\\^$.*+?()[\]{}|/]/g, '\\$&');
  return text
    .split(new RegExp(`(${plain})`, 'giu'))
    .map((piece, index) => ({ text: piece, isMarked: index % 2 === 1 }))
    .filter(piece => piece.text);
}
