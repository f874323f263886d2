export * from './catalogue';
export { createFilterRunner, type FilterRunner } from './createFilterRunner';
export { checkFilterFile } from './files/checkFilterFile';
export { runnableFilters } from './files/fileAddress';
export { createPersonModel, type PersonModel } from './person/createPersonModel';
export { createPersonFinder } from './person/personFinder';
export * from './sourceFilters';
