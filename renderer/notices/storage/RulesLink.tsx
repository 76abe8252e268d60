import { translate } from '../../foundation/i18n/i18n';
import { TextLink } from '../../kit';
import { useWaysOut } from './useWaysOut';

/** Leads to what becomes of accounts with more files than room. */
export function RulesLink({ name = translate('账号冻结与数据清理规则') }: { name?: string }) {
  const { showRules } = useWaysOut();
  return <TextLink onClick={showRules}>{name}</TextLink>;
}
