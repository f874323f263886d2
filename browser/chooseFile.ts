/** Opens the browser's own file dialog. Without a chosen file, it returns `undefined`. */
export const chooseFile = (accept: string): Promise<File | undefined> => {
  const input = Object.assign(document.createElement('input'), { type: 'file', accept, hidden: true });
  // Only an element in the document is sure to outlive the dialog.
  document.body.append(input);
  return new Promise<File | undefined>((resolve) => {
    input.addEventListener('change', () => resolve(input.files?.[0]));
    input.addEventListener('cancel', () => resolve(undefined));
    input.click();
  }).finally(() => input.remove());
};
