import { Fragment } from 'react';
import { translate } from '../../foundation/i18n/i18n';
import { EllipsisText, KitIcon } from '../../kit';
import { type BreadcrumbItem, collapseBreadcrumb } from './collapseBreadcrumb';
import './Breadcrumb.css';

export const Breadcrumb = ({ items }: { items: BreadcrumbItem[] }) => (
  <nav className="breadcrumb" aria-label={translate('面包屑导航')}>
    {collapseBreadcrumb(items).map(({ key, label, onClick }, index, { length }) => {
      const current = index === length - 1 ? 'page' : undefined;
      const text = <EllipsisText text={label} />;
      const Text = current ? 'h1' : 'span';
      return (
        <Fragment key={key}>
          {index > 0 && <KitIcon id="chevron-right" size={16} />}
          {onClick ? (
            <button type="button" className="breadcrumb__entry" aria-current={current} onClick={onClick}>
              {text}
            </button>
          ) : (
            <Text className="breadcrumb__entry" aria-current={current}>
              {text}
            </Text>
          )}
        </Fragment>
      );
    })}
  </nav>
);
