// Nowhere else is what somebody has typed and not saved.
const [form] = document.forms;
const saved = document.querySelector('pre')?.textContent ?? form.text.defaultValue;
// The page stays until the answer comes, and may be closed before.
let isSending = false;
form.addEventListener('submit', async event => {
  event.preventDefault();
  // In place of the page, the browser would show that there is no connection.
  const isReachable = await fetch(import.meta.url, { cache: 'no-store' }).then(
    ({ ok }) => ok,
    () => false,
  );
  form.querySelector('[role=alert]').hidden = isReachable;
  if (!isReachable) return;
  isSending = true;
  // What is typed until the answer comes would go with the page.
  form.text.readOnly = true;
  form.submit();
});
addEventListener('pageshow', () => {
  form.text.readOnly = false;
});
addEventListener('beforeunload', event => {
  if (!isSending && form.text.value !== saved) event.preventDefault();
  isSending = false;
});
