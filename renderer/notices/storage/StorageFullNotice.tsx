import { translate } from '../../foundation/i18n/i18n';
import { NoticeDialog } from './NoticeDialog';
import { RulesLink } from './RulesLink';
import { slot, TextWith } from './TextWith';
import { useWaysOut } from './useWaysOut';

/** Takes the place of the question for files while nothing can be uploaded. */
export function StorageFullNotice({ open, onClose }: { open: boolean; onClose: () => void }) {
  const { buySpace, cleanUp } = useWaysOut();
  if (!open) return null;
  return (
    <NoticeDialog
      onClose={onClose}
      notice={{
        title: translate('当前操作被禁用'),
        content: translate(
          '当前账号存储空间已满，快来开通会员重享超大存储空间、极速上传下载、在线解压等多项特权吧',
        ),
        danger: true,
        main: {
          label: translate('升级存储空间'),
          onClick() {
            buySpace('zoviv_upload_blocked');
            onClose();
          },
        },
        other: {
          label: translate('清理存储空间'),
          onClick() {
            cleanUp();
            onClose();
          },
        },
        footnote: (
          <TextWith
            text={translate('超额存储导致冻结后，您将无法使用Harbel。了解更多，请查看{{rules}}。', {
              rules: slot,
            })}
          >
            <RulesLink name={translate('超额存储管理规则')} />
          </TextWith>
        ),
      }}
    />
  );
}
