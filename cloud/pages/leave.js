// In a frame of the client, the keys come here. Escape is meant for the client: it closes the whole.
addEventListener('keydown', event => {
  if (event.key === 'Escape' && !event.defaultPrevented) parent.postMessage({ action: 'close' }, '*');
});
