import { useState } from 'react';
import { useUser } from '../../foundation/account/useUser';
import { translate } from '../../foundation/i18n/i18n';
import { Button, NoticeBar } from '../../kit';
import { NoticeDialog } from './NoticeDialog';
import { RulesLink } from './RulesLink';
import { slot, TextWith } from './TextWith';

const reset = 3;

/** Says that the account's data was cleared. */
export function AccountResetNotice() {
  const { spaceCleanInfo, isRecalled } = useUser();
  const [isClosed, setClosed] = useState(false);
  const [isExplained, setExplained] = useState(false);
  // What was so the last time may be over.
  if (isRecalled || spaceCleanInfo.userStatus !== reset || isClosed) return null;
  const close = () => setExplained(false);
  return (
    <>
      <NoticeBar
        theme="danger"
        text={translate('你的账号因为长期超额存储未处理，已被重置')}
        action={
          <Button variant="text" size="small" onClick={() => setExplained(true)}>
            {translate('了解详情')}
          </Button>
        }
        onClose={() => setClosed(true)}
      />
      {isExplained && (
        <NoticeDialog
          onClose={close}
          notice={{
            title: translate('当前账号被重置'),
            content: (
              <>
                <p>{translate('你的账号因为长期超额存储未处理，已被重置，数据已被清理。')}</p>
                <p>
                  <TextWith text={translate('详情了解{{rules}}', { rules: slot })}>
                    <RulesLink />
                  </TextWith>
                </p>
              </>
            ),
            main: { label: translate('我知道了'), onClick: close },
          }}
        />
      )}
    </>
  );
}
