/** Whatever stands behind a name with one of these in it is a secret. */
export const sensitiveWords = [
  'token',
  'cookie',
  'pwd',
  'password',
  'passwd',
  'pass_word',
  'secret',
  'skey',
  'safe_key',
  'uid_key',
  'uidkey',
  'g_tk',
  'gtk',
  'hbctoken',
  'ticket',
  'credential',
  'sig',
  'openid',
  'check_key',
  'checkkey',
  'trans_key',
  'answer',
  'verify_code',
];

/** Finds a name and its value in any text, also in JSON: the group "name" goes up to where the value begins. */
export function secretPairs(words: readonly string[]): RegExp {
  // A quoted value ends at the quote that began it, however often that is escaped itself.
  const value = String.raw`(?:(?<quote>\\*["'])(?:(?!\k<quote>)(?:\\.|[^\\]))*|(?:bearer |basic )?[^\s,;&<>}]+)`;
  return new RegExp(String.raw`(?<name>(?:${words.join('|')})[\w-]*\\*["']?\s*[:=]\s*)${value}`, 'gi');
}
