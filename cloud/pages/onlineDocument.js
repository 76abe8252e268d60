// Nowhere else is what somebody has typed and not saved.
const [form] = document.forms;
const saved = document.querySelector('pre')?.textContent ?? form.text.defaultValue;
// The page stays until the answer comes, and may be closed before.
let isSending = false;
form.addEventListener('submit', () => {
  isSending = true;
});
addEventListener('beforeunload', event => {
  if (!isSending && form.text.value !== saved) event.preventDefault();
  isSending = false;
});
