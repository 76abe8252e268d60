import { useEffect, useRef } from 'react';
import { translate } from '../../foundation/i18n/i18n';
import { Checkbox, Input, SegmentedSwitch } from '../../kit';
import type { WantedLink } from './useShareLink';

interface ShareCodeProps {
  wanted: WantedLink;
  onEnter: () => void;
}

/** Which extraction code a link gets, and whether people have to type it. */
export function ShareCode({ wanted, onEnter }: ShareCodeProps) {
  const { link, isMaking, code, chooseCode, isFilledIn, fillIn } = wanted;
  const hasCode = code.mode !== 'none';
  const field = useRef<HTMLInputElement>(null);
  // Each try to make a link brings another object.
  useEffect(() => {
    if (code.error) field.current?.focus();
  }, [code]);
  return (
    <section>
      <h3>{translate('提取码')}</h3>
      <div className="share-dialog__code">
        <SegmentedSwitch
          ariaLabel={translate('提取码')}
          options={[
            { key: 'none', label: translate('无') },
            { key: 'random', label: translate('随机生成') },
            { key: 'custom', label: translate('自定义生成') },
          ]}
          value={code.mode}
          disabled={isMaking}
          onChange={mode => chooseCode(mode)}
        />
        {code.mode === 'custom' && (
          <Input
            ref={field}
            value={code.custom}
            maxLength={8}
            placeholder={translate('4~8 位字母或数字')}
            aria-label={translate('自定义提取码')}
            error={code.error}
            // Disabled, it would lose the focus.
            readOnly={isMaking}
            onChange={custom => chooseCode('custom', custom)}
            onEnter={onEnter}
          />
        )}
        {code.mode === 'random' && link && <output>{link.sharePwd}</output>}
      </div>
      <Checkbox
        label={
          <>
            {translate('提取码自动填充')}
            <small>{hasCode ? translate('分享链接自动填充提取码') : translate('需先开启提取码')}</small>
          </>
        }
        checked={isFilledIn}
        disabled={!hasCode || isMaking}
        onChange={fillIn}
      />
    </section>
  );
}
