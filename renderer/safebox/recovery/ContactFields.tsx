import { useRef } from 'react';
import { translate } from '../../foundation/i18n/i18n';
import { Field, Input } from '../../kit';
import type { SafeCodeTarget } from '../records';
import { isContact } from './contacts';
import { type LastCode, SendCodeButton } from './SendCodeButton';

export interface ContactProof {
  /** As it was typed. */
  contact: string;
  code: string;
}

interface ContactFieldsProps extends LastCode {
  kind: SafeCodeTarget['kind'];
  proof: ContactProof;
  /** Says where the code comes to. */
  codePlaceholder: string;
  readOnly: boolean;
  onChange: (proof: ContactProof) => void;
  onError: (text: string) => void;
}

/** A phone number or mail address, and the code that was sent there. */
export function ContactFields(props: ContactFieldsProps) {
  const { kind, proof, codePlaceholder, readOnly, onChange, onError, lastCode } = props;
  const isPhone = kind === 'phone';
  const label = isPhone ? translate('手机号') : translate('邮箱地址');
  const verifyId = proof.contact.trim();
  const codeField = useRef<HTMLInputElement>(null);
  return (
    <>
      <Field label={label}>
        <div className="lu-form__line">
          <Input
            autoFocus
            aria-label={label}
            inputMode={isPhone ? 'tel' : 'email'}
            maxLength={isPhone ? 11 : undefined}
            placeholder={isPhone ? translate('请输入手机号') : translate('请输入邮箱地址')}
            value={proof.contact}
            readOnly={readOnly}
            onChange={contact => onChange({ ...proof, contact })}
          />
          <SendCodeButton
            target={isContact(kind, verifyId) ? { kind, verifyId } : undefined}
            onError={onError}
            lastCode={lastCode}
            onSent={code => {
              props.onSent(code);
              codeField.current?.focus();
            }}
          />
        </div>
      </Field>
      <Field label={translate('验证码')}>
        <Input
          ref={codeField}
          aria-label={translate('验证码')}
          inputMode="numeric"
          autoComplete="one-time-code"
          maxLength={6}
          placeholder={codePlaceholder}
          value={proof.code}
          readOnly={readOnly}
          onChange={code => onChange({ ...proof, code })}
        />
      </Field>
    </>
  );
}
