import type { ReactNode } from 'react';
import { translate } from '../foundation/i18n/i18n';
import { usePlatform } from '../foundation/platform/usePlatform';
import {
  Button,
  EllipsisText,
  FileKindPicture,
  type IconId,
  KitIcon,
  ModalDialog,
  ProgressBar,
} from '../kit';
import { useOpenAddress } from '../kit/message/useOpenAddress';
import type { PdfConvert, PdfConvertState } from './usePdfConvert';
import './PdfConvertDialog.css';

interface Content {
  title?: string;
  /** Stands for a title that isn't there. */
  label?: string;
  body: ReactNode;
  /** The last one gets the focus. */
  buttons: { text: string; look: 'primary' | 'lamp' | 'outline'; onClick: () => void }[];
}

/** Shows how the conversion of a PDF goes, and what it needs. */
export function PdfConvertDialog(conversion: PdfConvert) {
  const { env } = usePlatform();
  const { signedIn } = useOpenAddress();
  const { state, close } = conversion;
  if (!state || (state.step === 'running' && state.isHidden)) return null;

  const membershipPage = `${env.get().apiBaseUrl}/vip/privilege?isShowWebpayBox=1&aid=desktop`;
  const { body, buttons, ...heading } = contentOf(state, conversion, () => void signedIn(membershipPage));
  return (
    <ModalDialog
      open
      {...heading}
      onClose={close}
      footer={buttons.map(({ text, look, onClick }, index) => (
        <Button
          key={`${state.step} ${text}`}
          autoFocus={index === buttons.length - 1}
          {...(look === 'outline' ? { variant: look } : { theme: look })}
          block={look === 'lamp'}
          onClick={onClick}
        >
          {text}
        </Button>
      ))}
    >
      {body}
    </ModalDialog>
  );
}

function contentOf(state: PdfConvertState, conversion: PdfConvert, openVipPage: () => void): Content {
  const { close, targetTypeName: format, targetFileName } = conversion;
  const cancel = { text: translate('取消'), look: 'outline', onClick: close } as const;
  switch (state.step) {
    case 'running':
      return {
        title: translate('PDF转{{format}}文档', { format }),
        body: (
          <div className="pdf-convert">
            <p>{translate('正在将PDF转化为{{format}}', { format })}</p>
            <div className="pdf-convert__progress">
              <ProgressBar value={state.percent / 100} label={targetFileName} />
              <span>{Math.round(state.percent)}%</span>
            </div>
            <EllipsisText text={targetFileName} />
          </div>
        ),
        buttons: [{ ...cancel, onClick: conversion.cancelConvert }],
      };
    case 'done':
      return {
        title: translate('转换成功'),
        body: <Message icon="check-circle" text={translate('文档已保存到原文档目录下')} />,
        buttons: [
          cancel,
          { text: translate('打开'), look: 'primary', onClick: conversion.openConvertedFile },
        ],
      };
    case 'failed': {
      const hint = state.hasHint ? translate('可能是PDF有密码，也可能是文档读取失败') : undefined;
      return {
        title: translate('转换失败'),
        body: <Message icon="error-circle" text={state.message} detail={hint} />,
        buttons: [cancel, { text: translate('重试'), look: 'primary', onClick: conversion.retryConvert }],
      };
    }
    case 'noSpace':
      return {
        title: translate('转换失败'),
        body: (
          <Message
            icon="error-circle"
            text={translate('转换失败，容量不足')}
            detail={translate('已用容量已超出可用范围，无法进行格式转换')}
          />
        ),
        buttons: [{ text: translate('确定'), look: 'primary', onClick: close }],
      };
    case 'membership':
      return {
        label: translate('超级会员专享PDF转Office特权'),
        body: <Membership />,
        buttons: [{ text: translate('开通超级会员'), look: 'lamp', onClick: openVipPage }],
      };
  }
}

const Message = ({ icon, text, detail }: { icon: IconId; text: string; detail?: string }) => (
  <div className="pdf-convert pdf-convert--message">
    <KitIcon id={icon} size="large" />
    {detail ? <strong>{text}</strong> : text}
    {detail && <p>{detail}</p>}
  </div>
);

const Membership = () => (
  <div className="pdf-convert pdf-convert--membership">
    <div className="pdf-convert__pictures">
      <FileKindPicture kind="pdf" size={56} />
      <KitIcon id="chevron-right" />
      <FileKindPicture kind="document" size={56} />
    </div>
    <h2>{translate('超级会员专享PDF转Office特权')}</h2>
    <p>{translate('超级会员可在线将PDF转为Office文档')}</p>
  </div>
);
