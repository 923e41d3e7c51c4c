/*
 * Maps the names of the knowledge-base operations to the inputs their callers send. None of them
 * names an answer, so each falls back to the `never` default of `Operation`. The inputs are put
 * together from three small parts: a group, a document within its group, and an optional tab.
 */
import type { NoInput, Operation } from './operation.ts'

interface GroupId {
  groupId: string
}

/**
 * A document is named by its group and its own id together. A bulk move therefore takes whole
 * pairs and can gather from several groups, while a bulk delete takes one group and a list of ids.
 */
interface DocumentId extends GroupId {
  documentId: string
}

/** The tab for which a change is made; the main tab unless given otherwise. */
interface ForTab {
  sessionId?: string
}

export interface KnowledgeOperations {
  'knowledge-base:list-groups': Operation<NoInput>
  'knowledge-base:get-operation-status': Operation<NoInput>
  'knowledge-base:create-group': Operation<{ name: string; description?: string }>
  'knowledge-base:update-group': Operation<
    GroupId & { updates: { name?: string; description?: string } } & ForTab
  >
  'knowledge-base:delete-group': Operation<GroupId>
  'knowledge-base:list-documents': Operation<GroupId>
  'knowledge-base:get-document': Operation<DocumentId>
  'knowledge-base:read-source': Operation<DocumentId>
  'knowledge-base:open-original-in-folder': Operation<DocumentId>
  'knowledge-base:ingest-files': Operation<{ filePaths: string[]; groupId: string } & ForTab>
  'knowledge-base:get-import-task': Operation<{ importId: string }>
  'knowledge-base:cancel-import': Operation<{ importId: string }>
  'knowledge-base:delete-document': Operation<DocumentId & ForTab>
  'knowledge-base:delete-documents': Operation<GroupId & { documentIds: string[] } & ForTab>
  'knowledge-base:move-document': Operation<DocumentId & { targetGroupId: string } & ForTab>
  'knowledge-base:move-documents': Operation<{ items: DocumentId[]; targetGroupId: string } & ForTab>
  'knowledge-base:update-document': Operation<DocumentId & ForTab>
}
