import type { harbelFileOperation } from '../../common/wire/harbelFileOperation';
import { text, whole } from '../fields';
import type { OfficeEnding } from '../media/convertPdf';
import type { Rows } from './row';

/** By the number of the command. */
const endings: OfficeEnding[] = ['docx', 'xlsx', 'pptx'];

export const fileOperationRows: Rows<typeof harbelFileOperation> = {
  PdfConvertOffice({ uid }, { file_item, convert_type }, { pdfConversions }) {
    const { file_id, filename } = file_item ?? {};
    const ending = endings[whole(convert_type, { from: 0, to: 2, or: 0 })]!;
    return { task_id: pdfConversions.add(uid, { pdf: text(file_id), name: text(filename), ending }) };
  },

  PdfConvertProgress({ uid }, { task_id }, { pdfConversions }) {
    const progress = pdfConversions.progress(uid, text(task_id));
    switch (progress.state) {
      case 'running':
        return { status: progress.percent };
      case 'cancelled':
        return { status: -2 };
      case 'failed':
        return { status: -1, error_msg: progress.reason };
      case 'done':
        return { status: 100, file_id: progress.file.key, file_size: progress.file.size };
    }
  },

  async PdfConvertTerminate({ uid }, { task_id }, { pdfConversions }) {
    await pdfConversions.cancel(uid, text(task_id));
    return { error_code: 0 };
  },
};
