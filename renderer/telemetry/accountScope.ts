/** Empty for what is no account's id. */
export function normalizeTarrowUid(uid: string): string {
  const trimmed = uid.trim();
  return /^[\w@=.-]{1,60}$/.test(trimmed) ? trimmed : '';
}

/** Tells accounts apart in the page's storage without naming them. */
export function hashAccountScope(uid: string): string {
  const account = normalizeTarrowUid(uid);
  if (!account) return 'anon';
  let [first, second] = [2_166_136_261, 16_777_619];
  for (let at = 0; at < account.length; at++) {
    const unit = account.charCodeAt(at);
    first = Math.imul(first ^ unit, 16_777_619);
    second = Math.imul(second ^ (unit + at), 2_246_822_507);
  }
  return `u_${[first, second].map(hash => (hash >>> 0).toString(16).padStart(8, '0')).join('')}`;
}
