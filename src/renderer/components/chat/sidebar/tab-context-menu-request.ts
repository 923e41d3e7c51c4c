/** Where the menu of an agent or a group opens, and what it acts on. */
export interface TabContextMenuRequest {
  x: number
  y: number
  /** Absent for a user group. For a connector group, the tab that stands for it. */
  tabId?: string
  userGroupId?: string
  /** The menu belongs to the header of a connector group. */
  isGroup?: true
  groupTabIds?: string[]
}
