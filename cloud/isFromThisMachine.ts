import type { CloudRequest } from './CloudRequest';

/** By its own address: no name that another site may give it leads here. */
export const isFromThisMachine = ({ headers }: CloudRequest): boolean =>
  /^127\.0\.0\.1(:|$)/.test(headers.host ?? '');
