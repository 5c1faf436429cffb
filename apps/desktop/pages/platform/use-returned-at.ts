import { create } from 'zustand';

const useReturn = create(() => ({ at: Date.now() }));
window.addEventListener('focus', () => useReturn.setState({ at: Date.now() }));

/** When the user last came back to the window, perhaps from a program in which they have changed a file that it shows. */
export const useReturnedAt = () => useReturn(({ at }) => at);
