import { RequestProtocolError } from '../../foundation/errors';

/** The folder or the file is gone. */
const goneCodes = [1019, 1020, 1119, 1120, 1121, 210104, -44462];

export const isGoneCode = (code: number | undefined): boolean =>
  code !== undefined && goneCodes.includes(code);

export const isGone = (error: unknown): boolean =>
  error instanceof RequestProtocolError && isGoneCode(error.ret);
