import { harbelFileOperation } from '../../common/wire/harbelFileOperation';
import type { RequestService } from '../foundation/request/RequestService';
import { type PdfConvertType, pdfTargets } from './pdfTargets';

export interface PdfConvertRequest {
  fileId: string;
  /** Without ".pdf". */
  filename: string;
  pdirKey: string;
  ppdirKey: string;
  convertType: PdfConvertType;
  /** In bytes. */
  fileSize: number;
}

export interface PdfConvertProgress {
  status: number;
  fileId?: string;
  fileSize?: number;
  errorMsg?: string;
}

export class PdfConvertApi {
  constructor(private readonly request: Pick<RequestService, 'webapp'>) {}

  async startConvert({ convertType, ...file }: PdfConvertRequest): Promise<{ taskId: string }> {
    const { fileId: file_id, filename, pdirKey: pdir_key, ppdirKey: ppdir_key } = file;
    const { task_id = '' } = await this.request.webapp({
      ...harbelFileOperation.PdfConvertOffice,
      data: {
        file_item: { file_id, filename, pdir_key, ppdir_key },
        convert_type: pdfTargets[convertType].value,
      },
    });
    return { taskId: task_id };
  }

  async queryProgress(taskId: string): Promise<PdfConvertProgress> {
    const { status, file_id, file_size, error_msg } = await this.request.webapp({
      ...harbelFileOperation.PdfConvertProgress,
      data: { task_id: taskId },
    });
    return { status: status ?? 0, fileId: file_id, fileSize: file_size, errorMsg: error_msg };
  }

  async terminateConvert(taskId: string): Promise<{ errorCode: number }> {
    const { error_code } = await this.request.webapp({
      ...harbelFileOperation.PdfConvertTerminate,
      data: { task_id: taskId },
    });
    return { errorCode: error_code ?? 0 };
  }
}
