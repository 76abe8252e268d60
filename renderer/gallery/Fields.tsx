import { useState } from 'react';
import { translate } from '../foundation/i18n/i18n';
import { FileKindPicture, Input, KitIcon, NameField, NumberField, Select, TextArea } from '../kit';
import { Group } from './Group';
import { longLabel, longName, sample } from './sample';

export function Fields() {
  const [text, setText] = useState(sample('设计部', 'Design'));
  const [speed, setSpeed] = useState(2048);
  const [hour, setHour] = useState(9);
  const [language, setLanguage] = useState('zh-CN');
  const [committed, setCommitted] = useState('');
  const common = { value: text, onChange: setText, 'aria-label': sample('名称', 'Name') };
  return (
    <>
      <Group title={sample('文本', 'Text')}>
        <div className="gallery__row gallery__row--top">
          <Input {...common} value="" placeholder="127.0.0.1" />
          <Input {...common} />
          <Input {...common} error={sample('文件夹名称已存在', 'The folder name already exists')} />
          <Input {...common} value="" disabled placeholder={translate('可选')} />
        </div>
        <div className="gallery__row gallery__row--top">
          <Input {...common} value="correct horse" password />
          <Input {...common} value="https://harbel.example/s/4fZ9" readOnly />
          <Input {...common} prefix={<KitIcon id="search" size={16} />} suffix=".docx" />
          <Input {...common} value={longName} />
        </div>
        <div className="gallery__column">
          <TextArea {...common} rows={3} />
        </div>
      </Group>
      <Group title={sample('数字', 'Numbers')}>
        <div className="gallery__row">
          <NumberField
            label={sample('限速', 'Limit')}
            value={speed}
            onChange={setSpeed}
            unit="KB/s"
            placeholder="0"
          />
          <NumberField
            label={sample('限速', 'Limit')}
            value={0}
            onChange={setSpeed}
            unit="KB/s"
            placeholder="0"
            disabled
          />
          <NumberField label={sample('小时', 'Hour')} value={hour} onChange={setHour} max={23} digits={2} />
        </div>
      </Group>
      <Group title={sample('列表框', 'Lists')}>
        <div className="gallery__row">
          <LanguageSelect value={language} onChange={setLanguage} />
          <LanguageSelect value={language} onChange={setLanguage} disabled />
          <div className="gallery__narrow">
            <Select
              label={sample('问题', 'Question')}
              options={[{ value: 1, label: longLabel }]}
              value={1}
              onChange={() => {}}
            />
          </div>
        </div>
      </Group>
      <Group title={sample('名称', 'Names')}>
        <div className="gallery__column">
          <div className="gallery__name">
            <FileKindPicture kind="document" />
            <span>{sample('季度分析.docx', 'Business review.docx')}</span>
          </div>
          <div className="gallery__name">
            <FileKindPicture kind="spreadsheet" />
            <NameField
              value={sample('年度预算.xlsx', 'Budget 2026.xlsx')}
              label={translate('重命名')}
              select="stem"
              onCommit={setCommitted}
              onCancel={() => setCommitted('-')}
            />
          </div>
          <output>{committed}</output>
        </div>
      </Group>
    </>
  );
}

export const LanguageSelect = (props: {
  value: string;
  onChange: (value: string) => void;
  disabled?: boolean;
}) => (
  <Select
    {...props}
    label={translate('语言设置')}
    options={[
      { value: 'zh-CN', label: '简体中文' },
      { value: 'en-US', label: 'English' },
    ]}
  />
);
