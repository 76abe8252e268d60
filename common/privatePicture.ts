/** Ends the address of a picture that must leave no trace on this machine. */
export const privatePictureMark = '#private';
