export interface BreadcrumbItem {
  key: string;
  label: string;
  /** What can't be clicked is plain text. */
  onClick?: () => void;
}

const dots: BreadcrumbItem = { key: '__collapsed__', label: '...' };

/** A long path shows its start and its end. */
export const collapseBreadcrumb = (items: BreadcrumbItem[]): BreadcrumbItem[] =>
  items.length > 3 ? [items[0]!, dots, ...items.slice(-2)] : items;
