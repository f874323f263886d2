/**
 * Devices tell their names only once one of their kind has been opened. Each kind is asked for by itself: together, a
 * missing camera would keep the microphones nameless.
 */
export const askForDevices = async (mediaDevices: Pick<MediaDevices, 'getUserMedia'> | undefined): Promise<void> => {
  const ask = async (kind: MediaStreamConstraints) => {
    // Whoever refuses sees it in the dialog.
    const stream = await mediaDevices?.getUserMedia(kind).catch(() => undefined);
    for (const track of stream?.getTracks() ?? []) track.stop();
  };
  await Promise.all([ask({ video: true }), ask({ audio: true })]);
};
