import { useState } from 'react';
import '../../../bridge/page/globals';
import { shortCommit } from '../../foundation/helpers/shortCommit';
import { buildVersionContract } from '../../foundation/helpers/versionContract';
import { translate } from '../../foundation/i18n/i18n';
import { usePlatform } from '../../foundation/platform/usePlatform';
import { getRequestEnv, setRequestEnv } from '../../foundation/request/requestEnv';
import { Button, Field, Form, Input, ModalDialog } from '../../kit';
import './DeveloperOptionsDialog.css';

interface DeveloperOptionsDialogProps {
  uid: string;
  version: string;
  onClose: () => void;
}

/** Tells what runs here, and leads its requests to one of the service's test environments. */
export function DeveloperOptionsDialog({ uid, version, onClose }: DeveloperOptionsDialogProps) {
  const [routing, setRouting] = useState(getRequestEnv);
  const facts = {
    [translate('当前环境')]: buildVersionContract(usePlatform()).env,
    [translate('版本号')]: version,
    [translate('用户 UID')]: uid,
    [translate('提交版本')]: shortCommit(vdBuild.commit),
  };
  const save = () => {
    setRequestEnv({ envName: routing.envName.trim(), envId: routing.envId.trim() });
    onClose();
  };
  return (
    <ModalDialog open title={translate('开发者选项')} width={360} onClose={onClose}>
      <dl className="developer-facts">
        {Object.entries(facts).map(([name, value]) => (
          <div key={name}>
            <dt>{name}</dt>
            <dd>{value || '—'}</dd>
          </div>
        ))}
      </dl>
      <h3 className="developer-routing">{translate('环境路由')}</h3>
      <Form onSubmit={save}>
        {(['envName', 'envId'] as const).map(field => (
          <Field key={field} label={field === 'envName' ? 'env_name' : 'env_id'}>
            <Input
              value={routing[field]}
              placeholder={translate('留空则不注入')}
              onChange={value => setRouting({ ...routing, [field]: value })}
            />
          </Field>
        ))}
        <p className="developer-tip">{translate('保存后本次运行有效，重启恢复默认')}</p>
        <Button type="submit" theme="primary">
          {translate('保存')}
        </Button>
      </Form>
    </ModalDialog>
  );
}
