import { useRef, useState } from 'react';
import { translate } from '../../foundation/i18n/i18n';
import { attempt } from '../../kit/message/attempt';
import { useShare } from '../links/useShare';
import type { ShareCreateInput, ShareResult } from '../records';
import { randomShareCode } from '../shareLinks';
import { expiryOf, type Validity } from './validity';

export type WantedLink = ReturnType<typeof useShareLink>;

type CodeMode = 'none' | 'random' | 'custom';

/** The link that a dialog makes, once it is needed, as the user has chosen it. */
export function useShareLink(input: ShareCreateInput, isOpen: boolean) {
  const { createShare } = useShare();
  const [validity, setValidity] = useState<Validity>('forever');
  const [code, setCode] = useState<{ mode: CodeMode; custom: string; error?: string }>({
    mode: 'none',
    custom: '',
  });
  const [isFilledIn, fillIn] = useState(false);
  const [link, setLink] = useState<ShareResult>();
  const isWanted = useRef(isOpen);
  isWanted.current = isOpen;

  const make = async (): Promise<ShareResult | undefined> => {
    if (link) return link;
    const custom = code.custom.trim();
    const error = code.mode === 'custom' ? errorOf(custom) : undefined;
    setCode({ ...code, error });
    if (error) return undefined;

    let made: ShareResult | undefined;
    await attempt(async () => {
      made = await createShare.runOrThrow({
        ...input,
        expiredTime: expiryOf(validity),
        sharePwd: { none: undefined, random: randomShareCode(), custom }[code.mode],
      });
    }, translate('创建分享失败'));
    // Whoever has closed the dialog meanwhile finds the link among the shares.
    if (!isWanted.current) return undefined;
    setLink(made);
    return made;
  };

  // A link stays as it was made, so another choice needs another link.
  return {
    link,
    make,
    isMaking: createShare.state.status === 'pending',
    validity,
    chooseValidity(next: Validity): void {
      setValidity(next);
      setLink(undefined);
    },
    code,
    chooseCode(mode: CodeMode, custom = code.custom): void {
      setCode({ mode, custom });
      setLink(undefined);
      if (mode === 'none') fillIn(false);
    },
    /** The link holds its code. */
    isFilledIn,
    fillIn,
  };
}

function errorOf(code: string): string | undefined {
  if (!code) return translate('请输入自定义提取码');
  return /^[0-9A-Za-z]{4,8}$/.test(code) ? undefined : translate('提取码为 4~8 位字母或数字');
}
