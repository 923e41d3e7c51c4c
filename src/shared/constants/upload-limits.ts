/** For one message. */
export const MAX_UPLOAD_IMAGES = 10
export const MAX_UPLOAD_FILES = 10

/** In MiB. */
export const MAX_IMAGE_SIZE_MB = 30
export const MAX_FILE_SIZE_MB = 800
