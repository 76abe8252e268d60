import { useEffect, useState } from 'react';
import '../../bridge/page/globals';
import type { ReportShareResult } from '../../common/netDiag';
import { Button, Field, Input, Loading, ModalDialog } from '../kit';

export type Share =
  | { state: 'idle' | 'busy' }
  | { state: 'done'; result: ReportShareResult }
  | { state: 'error'; message: string };

export function ShareDialog({ share, onClose }: { share: Share; onClose: () => void }) {
  const isBusy = share.state === 'busy';
  return (
    <ModalDialog
      open={share.state !== 'idle'}
      title="分享诊断结果"
      width={480}
      showClose={!isBusy}
      closeOnEsc={!isBusy}
      closeOnBackdrop={!isBusy}
      onClose={onClose}
      footer={!isBusy && <Button onClick={onClose}>关闭</Button>}
    >
      {isBusy && <Loading text="正在生成网页报告、上传到云端并创建带提取码的分享链接…" />}
      {share.state === 'error' && <p role="alert">分享失败：{share.message}</p>}
      {share.state === 'done' && <SharedReport {...share.result} />}
    </ModalDialog>
  );
}

const copiedFor = 1500;

function SharedReport({ link, accessCode, dirName }: ReportShareResult) {
  const [copied, setCopied] = useState<{ text: string }>();
  useEffect(() => {
    if (!copied) return;
    const timer = setTimeout(() => setCopied(undefined), copiedFor);
    return () => clearTimeout(timer);
  }, [copied]);
  const copy = (text: string) =>
    vdBridge.clipboard.writeText(text).then(
      () => setCopied({ text }),
      () => {},
    );
  const copyButton = (text: string, label: string, name?: string) => (
    <Button aria-label={copied?.text === text ? undefined : name} onClick={() => void copy(text)}>
      {copied?.text === text ? '已复制' : label}
    </Button>
  );
  const all = ['Harbel网络诊断报告分享', `链接：${link}`, `提取码：${accessCode}`].join('\n');
  return (
    <div className="diag-share">
      <p>已生成网页报告并创建分享链接（报告文件保存在云端「{dirName}」目录）。</p>
      <pre>{all}</pre>
      {copyButton(all, '复制链接与提取码')}
      <div className="diag-share__field">
        <Field label="分享链接">
          <Input value={link} readOnly />
        </Field>
        {copyButton(link, '复制', '复制分享链接')}
      </div>
      <div className="diag-share__field diag-share__field--code">
        <Field label="提取码">
          <Input value={accessCode} readOnly />
        </Field>
        {copyButton(accessCode, '复制', '复制提取码')}
      </div>
      <p className="diag-soft">
        报告包含网络环境、账号基础信息与测速文件的名称，请仅分享给需要排查问题的人。
      </p>
    </div>
  );
}
