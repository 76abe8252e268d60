import { bytesOf, cutToBytes } from './cutToBytes';

const device = /^(CON|PRN|AUX|NUL|(COM|LPT)[1-9¹²³]|CONIN\$|CONOUT\$) *(\.|$)/i;

/** A cloud file's name in characters that a system takes; empty when nothing is left of it. */
export function legalFileName(name: string, isWindows: boolean): string {
  let local = name.replace(/[/\0]/g, '_');
  if (isWindows) {
    // biome-ignore lint/suspicious/noControlCharactersInRegex: Windows refuses them in names
    local = local.replace(/[\\:*?"<>|\x00-\x1f]/g, '_').replace(/[ .]+$/, '');
    if (device.test(local)) local = `_${local}`;
  }
  return local === '.' || local === '..' ? '' : local;
}

/** "report(1).pdf" for the ending "(1)", its stem cut where the whole would be longer than so many bytes. */
export function fitFileName(name: string, longest: number, ending = ''): string {
  const dot = name.lastIndexOf('.');
  const [stem, extension] = dot > 0 ? [name.slice(0, dot), name.slice(dot)] : [name, ''];
  const cut = cutToBytes(stem, longest - ending.length - bytesOf(extension));
  return cut ? cut + ending + extension : cutToBytes(name, longest - ending.length) + ending;
}

/** The name under which a saved edit of a cloud file waits for its upload. Pages tell the copies of a file by it. */
export const sanitizeEditFileName = (name: string, isWindows: boolean): string =>
  fitFileName(legalFileName(name, isWindows) || 'file', 255);
