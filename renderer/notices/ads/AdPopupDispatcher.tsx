import { useEffect, useState } from 'react';
import { useUser } from '../../foundation/account/useUser';
import { useService } from '../../foundation/container/useService';
import { translate } from '../../foundation/i18n/i18n';
import { createLogger } from '../../foundation/log';
import { useFreeMoment } from '../../foundation/page/freeMoment';
import { ModalDialog } from '../../kit';
import { useOpenAddress } from '../../kit/message/useOpenAddress';
import type { AdItem } from './AdsApi';
import { adsServiceToken } from './AdsService';
import './AdPopupDispatcher.css';

const log = createLogger('notices');

/** Shows an ad when its picture is there, once for each start of the page. */
export function AdPopupDispatcher() {
  const service = useService(adsServiceToken);
  const { inBrowser } = useOpenAddress();
  const isKnown = useUser().userInfo !== null;
  const [ad, setAd] = useState<AdItem>();
  const [hasPicture, setHasPicture] = useState(false);
  const isTime = useFreeMoment(ad !== undefined && hasPicture);

  useEffect(() => {
    if (!isKnown) return;
    let isGone = false;
    const show = async () => {
      const [first] = await service.fetchAds('webTips');
      if (!isGone && first?.imageUrl) setAd(first);
    };
    show().catch(error => log.warn('[AdPopupDispatcher] 广告拉取失败，跳过展示:', error));
    return () => {
      isGone = true;
    };
  }, [isKnown, service]);
  useEffect(() => {
    if (ad && isTime) void service.reportShow(ad);
  }, [ad, isTime, service]);

  if (!ad) return null;
  const close = () => setAd(undefined);
  const name = ad.text || translate('活动广告');
  const picture = (
    <img
      src={ad.imageUrl}
      alt={name}
      onLoad={() => setHasPicture(true)}
      onError={() => {
        log.warn('[AdPopupDispatcher] 广告素材加载失败，关闭弹窗:', ad.imageUrl);
        close();
      }}
    />
  );
  if (!isTime) return <div hidden>{picture}</div>;
  return (
    <ModalDialog open label={name} width={480} closeOnBackdrop onClose={close}>
      <button
        type="button"
        className="ad-popup"
        onClick={() => {
          void service.reportClick(ad);
          close();
          if (ad.linkUrl) void inBrowser(ad.linkUrl);
        }}
      >
        {picture}
      </button>
    </ModalDialog>
  );
}
