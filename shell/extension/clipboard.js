// Only documents reach the clipboard, and only while they handle such an event.
const target = document.getElementById('target');

chrome.runtime.onMessage.addListener(({ text }, _sender, answer) => {
  let found = '';
  const handle = event => {
    event.preventDefault();
    if (event.type === 'copy') event.clipboardData.setData('text/plain', text);
    else found = event.clipboardData.getData('text/plain');
  };
  const command = text === undefined ? 'paste' : 'copy';
  target.addEventListener(command, handle, { once: true });
  target.focus();
  const isDone = document.execCommand(command);
  target.removeEventListener(command, handle);
  answer({ isDone, text: found });
});
