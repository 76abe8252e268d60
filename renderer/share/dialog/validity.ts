import { translateRuntimeText } from '../../foundation/i18n/i18n';

/** For how long a link can be made, in days. */
const validities = {
  forever: { label: '永久有效', days: 0 },
  day: { label: '1天', days: 1 },
  week: { label: '7天', days: 7 },
  month: { label: '30天', days: 30 },
} as const;

export type Validity = keyof typeof validities;

export const validityOptions = () =>
  (Object.keys(validities) as Validity[]).map(value => ({
    value,
    label: translateRuntimeText(validities[value].label),
  }));

/** When a link that is made now ends, in seconds; 0 for never. */
export function expiryOf(validity: Validity): number {
  const { days } = validities[validity];
  return days && Math.floor(Date.now() / 1000) + days * 86_400;
}
