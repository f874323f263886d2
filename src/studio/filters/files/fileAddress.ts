import { blobOfDataAddress } from '../../../config/dataAddress';
import { loadableAddress } from '../../../config/localMedia';
import { activeSourceFilters, type SourceFilter, withFilterFiles } from '../sourceFilters';

/**
 * Short addresses of the files that are embedded in settings: a chain is sent to the workers with every change of a
 * scene.
 */
const embedded = new Map<string, string>();

/** The address from which a worker loads a filter's file. */
export const filterFileAddress = (address: string): string => {
  if (!address.startsWith('data:')) return loadableAddress(address);
  const short = embedded.get(address) ?? URL.createObjectURL(blobOfDataAddress(address));
  embedded.set(address, short);
  return short;
};

/** The filters of a chain that run, with addresses that a worker can load. */
export const runnableFilters = (list?: readonly SourceFilter[]): SourceFilter[] =>
  withFilterFiles(activeSourceFilters(list), filterFileAddress);
