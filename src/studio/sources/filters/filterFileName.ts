import { localPathOf } from '../../../config/localMedia';

/** The file's original name. The name of its copy begins with the time of copying. */
export const filterFileName = (address: string): string => {
  if (address.startsWith('data:')) return 'Imported file';
  const [name = ''] = (localPathOf(address) || address).split(/[\\/]/).slice(-1);
  return name.replace(/^\d{10,}-/, '');
};
