// One drawing for each thing that has a name in Korvane. Import other icons from the package itself.
export {
  CalendarClock as ScheduledTaskGlyph,
  File as FileGlyph,
  Film as VideoGlyph,
  Folder as FolderGlyph,
  FolderOpen as OpenFolderGlyph,
  House as MainAgentGlyph,
  Image as ImageGlyph,
  Library as KnowledgeBaseGlyph,
  MessageCircle as ConnectorAgentGlyph,
  MessagesSquare as ConnectorsGlyph,
  Puzzle as SkillGlyph,
  Settings as SettingsGlyph,
  ShieldCheck as SecurityBoundaryGlyph,
  StickyNote as AgentGlyph,
  Zap as FastModeGlyph,
} from 'lucide-react'
