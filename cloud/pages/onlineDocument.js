// Nowhere else is what somebody has typed and not saved.
const [form] = document.forms;
let saved = document.querySelector('pre')?.textContent ?? form.text.defaultValue;
form.addEventListener('submit', () => {
  saved = form.text.value;
});
addEventListener('beforeunload', event => form.text.value !== saved && event.preventDefault());
