import { blobOfDataAddress } from '../../../config/dataAddress';
import { loadableAddress } from '../../../config/localMedia';
import { activeSourceFilters, type SourceFilter, withFilterFiles } from '../sourceFilters';

/** Files that settings hold themselves, with a short address for each: a chain travels with every change of a scene. */
const embedded = new Map<string, string>();

/** What a worker loads for the file of a filter. */
export const filterFileAddress = (address: string): string => {
  if (!address.startsWith('data:')) return loadableAddress(address);
  const short = embedded.get(address) ?? URL.createObjectURL(blobOfDataAddress(address));
  embedded.set(address, short);
  return short;
};

/** A chain as workers run it. */
export const runnableFilters = (list?: readonly SourceFilter[]): SourceFilter[] =>
  withFilterFiles(activeSourceFilters(list), filterFileAddress);
