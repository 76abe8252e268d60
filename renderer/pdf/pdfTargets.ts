export type PdfConvertType = 'word' | 'excel' | 'ppt';

/** What a PDF can become, with the number that the service knows it by. */
export const pdfTargets = {
  word: { value: 0, ext: 'docx', label: 'Word' },
  excel: { value: 1, ext: 'xlsx', label: 'Excel' },
  ppt: { value: 2, ext: 'pptx', label: 'PPT' },
} as const;

export const withoutPdf = (name: string): string => name.replace(/\.pdf$/i, '');
