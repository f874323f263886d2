/** For pages without permission to write to the clipboard: selects the text and copies the selection. */
const copySelectedText = (text: string): boolean => {
  const area = document.createElement('textarea');
  area.value = text;
  area.readOnly = true;
  area.style.cssText = 'position: fixed; top: 0; left: 0; opacity: 0';
  // Inside the open dialog, if there is one, because a dialog takes the focus back.
  const focused = document.activeElement;
  (focused?.closest('[role="dialog"], [role="alertdialog"]') ?? document.body).append(area);
  area.select();
  try {
    return document.execCommand('copy');
  } catch {
    return false;
  } finally {
    area.remove();
    if (focused instanceof HTMLElement) focused.focus({ preventScroll: true });
  }
};

/** Copies a text to the system's clipboard. Throws an error with a sentence for the operator. */
export const copyTextToClipboard = async (text: string | null | undefined): Promise<void> => {
  if (!text) throw new Error('There is no text to copy.');
  let refusal: string | undefined;
  const writeText = window.varnelo?.clipboard?.writeText;
  if (writeText) {
    const answer = await writeText(text);
    if (answer.ok) return;
    refusal = answer.message || 'Clipboard write failed.';
  }
  try {
    await navigator.clipboard.writeText(text);
    return;
  } catch {
    // The page has no permission, or no secure origin.
  }
  if (!copySelectedText(text)) throw new Error(refusal ?? 'Clipboard is not available in this browser.');
};
