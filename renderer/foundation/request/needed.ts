import { DomainError } from '../errors';
import { translate } from '../i18n/i18n';

/** For what nobody can do without, such as a key: an answer that lacks it is of no use. */
export function needed<Value>(value: Value | undefined): Value {
  if (value !== undefined) return value;
  const message = translate('服务器返回的数据有误，请稍后重试');
  throw new DomainError({ code: 'request/incomplete_answer', message });
}
