import { expect, test } from 'vitest';
import { activityOf } from './activityOf';

const popup = { need_popup: true, act_id: 1, popup_url: 'http://a/activity.html' };

test.each([
  { when: 'there is one', popup, shown: popup.popup_url },
  { when: 'it is not wanted', popup: { ...popup, need_popup: false } },
  { when: 'it is the one that never pops up', popup: { ...popup, act_id: '2' as never } },
  { when: 'it has no address', popup: { ...popup, popup_url: undefined } },
  { when: 'its address is a script', popup: { ...popup, popup_url: 'javascript:alert(1)' } },
  { when: 'its address is a file', popup: { ...popup, popup_url: 'file:///etc/passwd' } },
])('the page of an activity is $shown when $when', ({ popup, shown }) => {
  const bar = { text: '半价' };
  expect(activityOf({ popup, yellow_bar: bar })).toMatchObject({ popup: shown, bar });
});
