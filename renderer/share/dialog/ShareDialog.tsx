import { useRef, useState } from 'react';
import { FileThumb } from '../../fileList/controls/FileThumb';
import type { FileKind } from '../../fileList/kinds/fileKinds';
import { extOfName } from '../../foundation/helpers/fileTypes';
import { translate } from '../../foundation/i18n/i18n';
import { EllipsisText, IconButton, ModalDialog, Popover, RadioGroup } from '../../kit';
import { attempt } from '../../kit/message/attempt';
import { copyWithNotice } from '../links/copyWithNotice';
import { useShare } from '../links/useShare';
import { QrPicture } from '../QrPicture';
import type { ShareCreateInput, ShareResult } from '../records';
import { buildRanvikShareUrl, copyTextOf, linkAddressOf } from '../shareLinks';
import { ShareCode } from './ShareCode';
import { ShareWay } from './ShareWay';
import { useShareLink } from './useShareLink';
import { validityOptions } from './validity';
import './ShareDialog.css';

interface ShareDialogProps {
  open: boolean;
  /** What is shared, without end and code. */
  draft: ShareCreateInput;
  kind: FileKind;
  onClose: () => void;
}

/** Makes a link with the first use of it. Each opening needs a new dialog, as `useShareDialog` sees to it. */
export function ShareDialog({ open, draft, kind, onClose }: ShareDialogProps) {
  const { copyLink, openExternal } = useShare();
  const wanted = useShareLink(draft, open);
  const { link, make, isMaking, isFilledIn } = wanted;
  const [showsQr, setShowsQr] = useState(false);
  const copyButton = useRef<HTMLButtonElement>(null);
  const qrButton = useRef<HTMLButtonElement>(null);
  const name = link?.shareName || draft.shareName;

  const withLink = (use: (link: ShareResult) => void) => async () => {
    const made = await make();
    if (made) use(made);
  };
  const copy = withLink(made => void copyWithNotice(() => copyLink.runOrThrow(copyTextOf(made, isFilledIn))));
  const post = withLink(made => {
    const address = buildRanvikShareUrl({
      url: linkAddressOf(made, isFilledIn),
      shareName: made.shareName,
    });
    void attempt(() => openExternal.runOrThrow(address));
  });

  return (
    <ModalDialog
      open={open}
      title={translate('分享')}
      width={480}
      initialFocus={copyButton}
      // A press beside the picture puts that away alone.
      closeOnBackdrop={showsQr ? false : undefined}
      onClose={onClose}
      footer={
        <p className="share-dialog__notice">
          {translate('严禁存储、处理、传输、发布任何涉密、色情、暴力、侵权等违法违规信息')}
        </p>
      }
    >
      <div className="share-dialog">
        <div className="share-dialog__what">
          <FileThumb src={link?.thumbUrl} fallbackType={kind} fallbackExt={extOfName(name)} size={48} />
          <EllipsisText text={name} />
        </div>
        <section>
          <h3>{translate('链接有效期')}</h3>
          <RadioGroup
            label={translate('链接有效期')}
            options={validityOptions()}
            value={wanted.validity}
            disabled={isMaking}
            onChange={wanted.chooseValidity}
          />
        </section>
        <ShareCode wanted={wanted} onEnter={copy} />
        <div className="share-dialog__ways">
          <ShareWay
            ref={copyButton}
            icon="link"
            label={link ? translate('复制链接') : translate('创建链接')}
            isMain
            disabled={isMaking}
            onClick={copy}
          />
          <ShareWay
            ref={qrButton}
            icon="qrcode"
            label={link ? translate('查看二维码') : translate('生成二维码')}
            disabled={isMaking}
            onClick={withLink(() => setShowsQr(!showsQr))}
          />
          <ShareWay icon="globe" label={translate('分享到空间')} disabled={isMaking} onClick={post} />
        </div>
        <Popover
          open={open && showsQr && link !== undefined}
          anchor={qrButton}
          placement="top"
          align="center"
          modal="trap-focus"
          label={translate('分享二维码')}
          onClose={() => setShowsQr(false)}
        >
          {link && (
            <div className="share-dialog__qr">
              <IconButton
                icon="close"
                size="small"
                label={translate('关闭二维码')}
                onClick={() => setShowsQr(false)}
              />
              <QrPicture address={linkAddressOf(link, isFilledIn)} alt={translate('分享二维码')} size={240} />
              {translate('手机扫一扫，即可查看分享')}
            </div>
          )}
        </Popover>
      </div>
    </ModalDialog>
  );
}
