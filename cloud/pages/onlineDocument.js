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
  form.submit();
});
const writeOn = () => {
  form.text.readOnly = false;
};
addEventListener('pageshow', writeOn);
// Somebody has stopped it. Not every browser tells.
globalThis.navigation?.addEventListener('navigateerror', writeOn);
addEventListener('beforeunload', event => {
  // What is typed until the answer comes would go with the page.
  if (isSending) form.text.readOnly = true;
  else if (form.text.value !== saved) event.preventDefault();
  isSending = false;
});
