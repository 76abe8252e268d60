import type { ServiceContainer } from '../foundation/container/ServiceContainer';
import { requestServiceToken } from '../foundation/request/RequestService';
import { PdfConvertApi } from './PdfConvertApi';
import { PdfConvertService, pdfConvertServiceToken } from './PdfConvertService';

export const registerPdfConvertService = (container: ServiceContainer): void =>
  container.register(
    pdfConvertServiceToken,
    () => new PdfConvertService(new PdfConvertApi(container.resolve(requestServiceToken))),
  );
