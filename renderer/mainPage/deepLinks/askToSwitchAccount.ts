import { translate } from '../../foundation/i18n/i18n';
import { KitDialog } from '../../kit';

/** A link was made for another account than the one that is signed in. */
export const askToSwitchAccount = (linkUin: string): Promise<boolean> =>
  new Promise(answer => {
    const dialog = KitDialog.confirm({
      header: translate('下载'),
      body: translate('当前帐户不一致，是否切换账号？下载请求的账号为 {{linkUin}}', { linkUin }),
      confirmBtn: translate('切换账号'),
      cancelBtn: translate('取消'),
      onConfirm() {
        dialog.destroy();
        answer(true);
      },
      onCancel: () => answer(false),
      onClose: () => answer(false),
    });
  });
