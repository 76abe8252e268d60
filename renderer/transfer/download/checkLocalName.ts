import { inWords } from '../../foundation/errors';
import { TransferError } from '../model/errors';
import { isWindowsStylePath } from '../model/localPaths';

/** A name out of the cloud stays in the folder that it is joined to. */
export function checkLocalName(name: string, folder = ''): void {
  const leaves = name === '.' || name === '..' || name.includes('/');
  if (leaves || (name.includes('\\') && isWindowsStylePath(folder)))
    throw new TransferError({ code: 'transfer/bad_name', ...inWords('download/bad-name') });
}
