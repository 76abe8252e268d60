import { localFailureText } from '../../../common/localFailureText';
import { translate } from '../../foundation/i18n/i18n';
import { errorMessageOf } from './errors';

/** The system's own words about a folder or file are English and name calls: people read what to do instead. */
export function describeLocalFailure(error: unknown): string {
  const { code } = Object(error);
  if (typeof code !== 'string' || !/^E[A-Z]+$/.test(code)) return errorMessageOf(error);
  return translate(localFailureText(code) ?? '无法写入保存目录，请检查权限或更换保存目录');
}
