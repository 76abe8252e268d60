import { translate, translateRuntimeText } from '../../foundation/i18n/i18n';
import type { UiText } from '../../foundation/i18n/uiTexts';
import { EmptyState, Tag } from '../../kit';
import './ComingSoonPlaceholder.css';

/** Stands where a page will be. */
export const ComingSoonPlaceholder = ({ name }: { name: UiText }) => (
  <div className="coming-soon">
    <EmptyState
      isPage
      title={translateRuntimeText(name)}
      hint={translate('当前模块正在建设中，稍后会在同一工作台视觉体系下开放。')}
      action={<Tag theme="accent" text="Coming soon" />}
    />
  </div>
);
