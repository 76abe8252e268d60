// In a frame of the client, the keys scroll this page as soon as it is there. Escape is meant for the client: it closes
// the whole.
window.focus();
addEventListener('keydown', event => {
  if (event.key === 'Escape' && !event.defaultPrevented) parent.postMessage({ action: 'close' }, '*');
});
