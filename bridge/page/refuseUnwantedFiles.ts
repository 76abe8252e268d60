/** Left to itself, the browser opens a dropped file in a new page. What no part of the page takes is refused. */
export function refuseUnwantedFiles(): void {
  for (const type of ['dragenter', 'dragover', 'drop'] as const) {
    window.addEventListener(type, event => {
      if (event.defaultPrevented || !event.dataTransfer?.types.includes('Files')) return;
      event.preventDefault();
      event.dataTransfer.dropEffect = 'none';
    });
  }
}
