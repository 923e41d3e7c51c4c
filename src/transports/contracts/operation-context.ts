/** Who calls an operation. */
export interface OperationContext {
  source: 'desktop' | 'web' | 'remote'
  /** The caller may administrate the host. */
  admin: boolean
}
