/** Stands in an answer for a file of this machine that the page gets as a `File`, however large it is. */
export class LocalFile {
  readonly path: string

  constructor(path: string) {
    this.path = path
  }
}
