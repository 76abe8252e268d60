/** The host's codes for an answer that doesn't fit its request. */
const rejections = new Set([
  'invalid_request_range',
  'range_ignored',
  'file_size_mismatch',
  'unexpected_status',
  'missing_content_range',
  'invalid_content_range',
  'encoded_range',
  'range_mismatch',
  'declared_length_mismatch',
  'long_body',
  'short_body',
]);

/** "lost" may be better the next time, "rejected" too, but not for ever; "refused" won't. */
export type Trouble = 'lost' | 'rejected' | 'refused';

export function troubleOf(code: number, message: string): Trouble {
  if (rejections.has(message)) return 'rejected';
  return code >= 400 && code < 500 && code !== 408 && code !== 429 ? 'refused' : 'lost';
}
