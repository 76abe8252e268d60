const region = document.createElement('div');
region.className = 'vd-unseen';
region.role = 'status';

/** Has screen readers say what everybody else sees without a notice. */
export function announce(text: string): void {
  document.body.append(region);
  region.textContent = '';
  // Screen readers say only what changes in an element that they know.
  setTimeout(() => (region.textContent = text), 100);
}
