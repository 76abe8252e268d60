import { useRef, useState } from 'react';
import { translate } from '../../foundation/i18n/i18n';
import { Menu, type MenuItem } from '../../kit';
import type { ClientConfig } from './clientConfig';
import './BetaMenu.css';

interface BetaMenuProps {
  config: ClientConfig;
  onFeedback: () => void;
  onSurvey: () => void;
  onOldVersion: () => void;
}

export function BetaMenu({ config, onFeedback, onSurvey, onOldVersion }: BetaMenuProps) {
  const button = useRef<HTMLButtonElement>(null);
  const [open, setOpen] = useState(false);
  const name = translate('BETA 反馈菜单');
  const items: MenuItem[] = [
    ...(config.feedbackShow ? [{ key: 'feedback', label: translate('问题反馈'), onClick: onFeedback }] : []),
    ...(config.surveyShow ? [{ key: 'survey', label: translate('问卷调研'), onClick: onSurvey }] : []),
    { key: 'old', label: translate('返回旧版'), onClick: onOldVersion },
  ];
  return (
    <>
      <button
        ref={button}
        type="button"
        className="beta-button"
        title={name}
        aria-label={name}
        aria-haspopup="menu"
        aria-expanded={open}
        onClick={() => setOpen(!open)}
      >
        BETA
      </button>
      <Menu open={open} anchor={button} items={items} label={name} onClose={() => setOpen(false)} />
    </>
  );
}
