const encode = (value: unknown): string => {
  const bytes = new TextEncoder().encode(JSON.stringify(value));
  return btoa(String.fromCharCode(...bytes))
    .replaceAll('+', '-')
    .replaceAll('/', '_')
    .replaceAll('=', '');
};

/** A complete account, which may enter the Studio. */
export const ines = {
  _id: 'ines',
  nickname: 'ines',
  fullName: 'Inés Ångström',
  email: 'ines@pier9.example',
  birthday: '04/05/1990',
  category: 'Musician & Band',
  phoneNumber: '+34612345678',
  location: 'Spain',
  isConfirmed: true,
};

/** An access token like the service's, with a fake signature. */
export const tokenOf = (user: object | undefined, more: object = {}): string =>
  ['head', encode({ ...more, user }), 'signature'].join('.');
