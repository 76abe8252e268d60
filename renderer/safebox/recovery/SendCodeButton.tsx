import { useEffect, useState } from 'react';
import { messageOf } from '../../foundation/errors';
import { translate } from '../../foundation/i18n/i18n';
import { Button } from '../../kit';
import type { SafeCodeTarget } from '../records';
import { useSafeBox } from '../service/useSafeBox';

/** In milliseconds, from one code to the next. */
const pause = 120_000;

/** The last code that was sent. Whoever lets people leave the button and come back holds it, so that the pause goes on. */
export function useLastCode() {
  const [lastCode, onSent] = useState<{ to: string; at: number }>();
  return { lastCode, onSent };
}

export type LastCode = ReturnType<typeof useLastCode>;

interface SendCodeButtonProps extends LastCode {
  /** Nothing while codes can't be sent there. */
  target: SafeCodeTarget | undefined;
  /** For an owner who has forgotten the password. */
  isReset?: boolean;
  /** Hears an empty text when the last failure doesn't count any more. */
  onError: (text: string) => void;
}

/** Sends a code to a phone or mailbox, and tells when the next one can go. */
export function SendCodeButton({ target, isReset, lastCode, onSent, onError }: SendCodeButtonProps) {
  const { sendCode } = useSafeBox();
  const [isSending, setSending] = useState(false);
  const countdown = useCountdown(lastCode ? lastCode.at + pause : 0);

  const send = async () => {
    if (!target) return;
    setSending(true);
    onError('');
    try {
      await sendCode.runOrThrow(target, isReset);
      onSent({ to: target.verifyId, at: Date.now() });
    } catch (error) {
      onError(messageOf(error) || translate('验证码发送失败'));
    } finally {
      setSending(false);
    }
  };
  const isAgain = isReset && lastCode?.to === target?.verifyId;
  return (
    <Button loading={isSending} disabled={!target || countdown > 0} onClick={() => void send()}>
      {countdown > 0
        ? translate('重发 {{countdown}}s', { countdown })
        : isSending
          ? translate('发送中...')
          : isAgain
            ? translate('重新发送')
            : translate('发送验证码')}
    </Button>
  );
}

/** How many seconds are left. */
function useCountdown(end: number): number {
  const left = Math.max(0, Math.ceil((end - Date.now()) / 1000));
  const [, setTick] = useState(0);
  const isRunning = left > 0;
  useEffect(() => {
    if (!isRunning) return;
    const timer = setInterval(() => setTick(tick => tick + 1), 1000);
    return () => clearInterval(timer);
  }, [isRunning]);
  return left;
}
