import { createServiceToken } from '../foundation/container/ServiceContainer';
import { RequestProtocolError } from '../foundation/errors';
import { createLogger } from '../foundation/log';
import type { PdfConvertApi, PdfConvertRequest } from './PdfConvertApi';
import { PdfConvertError } from './PdfConvertError';

const log = createLogger('PdfConvertService');

/** In bytes. Smaller files can be converted. */
export const pdfSizeLimit = 200 * 1024 * 1024;
/** In milliseconds. */
const pollInterval = 2000;
/** So many readings in a row may fail or show no progress. */
const toleratedFailures = 3;
const noSpaceCodes = [1053, 13015, 22081];
const noSpaceText = /空间不足|容量不足|超出可用范围/;

export interface ConvertedFile {
  /** Empty when the service doesn't tell it. */
  fileId: string;
  fileSize: number;
}

interface ConvertOptions {
  /** Ends it, also in the cloud. */
  signal: AbortSignal;
  /** Hears percents. */
  onProgress: (percent: number) => void;
}

type Reading =
  | { state: 'running'; percent: number }
  | { state: 'done'; file: ConvertedFile }
  | { state: 'canceled' }
  | { state: 'stuck'; error: PdfConvertError };

export const pdfConvertServiceToken = createServiceToken<PdfConvertService>('PdfConvertService');

/** Has the service make office documents of PDFs. */
export class PdfConvertService {
  constructor(private readonly api: PdfConvertApi) {}

  /** Answers the new document, or nothing as soon as the conversion is canceled. */
  async convert(request: PdfConvertRequest, options: ConvertOptions): Promise<ConvertedFile | undefined> {
    if (request.fileSize >= pdfSizeLimit) throw new PdfConvertError('over_size');
    const canceled = new Promise<undefined>(resolve =>
      options.signal.addEventListener('abort', () => resolve(undefined)),
    );
    return Promise.race([this.run(request, options), canceled]);
  }

  private async run(request: PdfConvertRequest, options: ConvertOptions) {
    const { signal } = options;
    const taskId = await this.start(request);
    const terminate = () => {
      this.api.terminateConvert(taskId).catch(error => log.warn('[PdfConvertService] 取消转换失败:', error));
    };
    if (signal.aborted) return void terminate();
    signal.addEventListener('abort', terminate);
    try {
      return await this.follow(taskId, options);
    } finally {
      signal.removeEventListener('abort', terminate);
    }
  }

  private async start(request: PdfConvertRequest): Promise<string> {
    try {
      return (await this.api.startConvert(request)).taskId;
    } catch (cause) {
      const isFull = cause instanceof RequestProtocolError && noSpaceCodes.includes(cause.ret);
      throw new PdfConvertError(isFull ? 'no_space' : 'start_failed', cause);
    }
  }

  private async follow(taskId: string, { signal, onProgress }: ConvertOptions) {
    for (let failures = 0; !signal.aborted; ) {
      const reading = await this.read(taskId);
      if (signal.aborted || reading.state === 'canceled') return undefined;
      if (reading.state === 'done') return reading.file;
      if (reading.state === 'running') {
        failures = 0;
        onProgress(reading.percent);
      } else if (reading.error.reason === 'no_space' || ++failures > toleratedFailures) {
        throw reading.error;
      }
      await new Promise(resolve => setTimeout(resolve, pollInterval));
    }
  }

  private async read(taskId: string): Promise<Reading> {
    try {
      const { status, fileId = '', fileSize = 0, errorMsg = '' } = await this.api.queryProgress(taskId);
      if (status >= 100) return { state: 'done', file: { fileId, fileSize } };
      if (status > 0) return { state: 'running', percent: status };
      if (status === -2) return { state: 'canceled' };
      const isFull = status === -1 && noSpaceText.test(errorMsg);
      return { state: 'stuck', error: new PdfConvertError(isFull ? 'no_space' : 'failed', errorMsg) };
    } catch (cause) {
      return { state: 'stuck', error: new PdfConvertError('query_failed', cause) };
    }
  }
}
