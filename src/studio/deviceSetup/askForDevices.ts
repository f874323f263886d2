/**
 * Asks for permission to use cameras and microphones, because the browser hides the names of devices before that. Each
 * kind gets its own request: in a common one, a missing camera would also hide the microphones.
 */
export const askForDevices = async (mediaDevices: Pick<MediaDevices, 'getUserMedia'> | undefined): Promise<void> => {
  const ask = async (kind: MediaStreamConstraints) => {
    // The dialog shows a refusal.
    const stream = await mediaDevices?.getUserMedia(kind).catch(() => undefined);
    for (const track of stream?.getTracks() ?? []) track.stop();
  };
  await Promise.all([ask({ video: true }), ask({ audio: true })]);
};
