/** Opens the browser's own file dialog. Without a chosen file, the list is empty. */
export const chooseFiles = (accept: string, multiple = true): Promise<File[]> => {
  const input = Object.assign(document.createElement('input'), { type: 'file', accept, multiple, hidden: true });
  // Only an element in the document is sure to outlive the dialog.
  document.body.append(input);
  return new Promise<File[]>((resolve) => {
    input.addEventListener('change', () => resolve([...(input.files ?? [])]));
    input.addEventListener('cancel', () => resolve([]));
    input.click();
  }).finally(() => input.remove());
};

export const chooseFile = async (accept: string): Promise<File | undefined> => (await chooseFiles(accept, false))[0];
