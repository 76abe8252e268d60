import { change, command, commandsOf, deed } from './command';

/** Makes office documents of PDFs that lie in the drive. */
export const harbelFileOperation = commandsOf('harbelFileOperation', {
  PdfConvertOffice: deed<PdfConvertOfficeRequest, { task_id: string }>(217400),
  PdfConvertProgress: command<{ task_id: string }, PdfConvertProgressAnswer>(217401),
  PdfConvertTerminate: change<{ task_id: string }, { error_code: number }>(217403),
});

export interface PdfConvertOfficeRequest {
  /** The name without its ending. */
  file_item: { file_id: string; filename: string; pdir_key: string; ppdir_key: string };
  /** 0 Word, 1 Excel, 2 PowerPoint. */
  convert_type: number;
}

export interface PdfConvertProgressAnswer {
  /** Percent; 100 done, -1 failed, -2 cancelled. */
  status: number;
  /** The new document. */
  file_id?: string;
  file_size?: number;
  error_msg?: string;
}
