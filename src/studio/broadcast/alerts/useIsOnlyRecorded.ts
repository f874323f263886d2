import { useStudio } from '../../runtime';
import { showOf } from '../../sound';

/** A recording alone has no viewers yet, so notices speak of the recording. */
export const useIsOnlyRecorded = (): boolean => useStudio((state) => showOf(state) === 'recording');
