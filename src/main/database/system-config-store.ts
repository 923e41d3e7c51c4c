/*
 * Gives the process one open configuration database and one object through which the typed store
 * modules work on it. getInstance opens the file on first use and hands initTables to the opener,
 * so creating and upgrading tables belongs to opening. Most fields are functions from those
 * modules with the database argument already filled in; the statements and rules stay in the
 * modules. The store holds no settings itself, only the handle, which all of its operations share
 * until close.
 */
import { createSlot } from '#main/base/slot.ts'
import * as images from '#main/database/profiles/image-tool-config.ts'
import * as models from '#main/database/profiles/model-config.ts'
import * as videos from '#main/database/profiles/video-tool-config.ts'
import { initTables } from '#main/database/schema/schema.ts'
import * as appSettings from './app-settings.ts'
import * as connectors from './connector-config.ts'
import type { Database } from './database.ts'
import { getDatabasePath, openPrivateDatabase } from './database-file.ts'
import * as environment from './environment-config.ts'
import * as names from './name-config.ts'
import * as pairings from './pairing-records.ts'
import * as routings from './provider-routing.ts'
import * as recentFiles from './recent-files.ts'
import * as tabs from './tab-config.ts'
import * as tools from './tool-settings.ts'
import * as workspace from './workspace-settings.ts'

/**
 * The callback is how a store that leaves the slot gets closed, which resetInstance relies on.
 */
const slot = createSlot<SystemConfigStore>('configuration store', (store) => store.close())

/**
 * Owns the open configuration database. Its operations are those of the typed stores in this folder, bound to
 * that database; modules with statements of their own take the handle from `getDb`.
 */
export class SystemConfigStore {
  static readonly DEFAULT_ROUTINGS = routings.DEFAULT_ROUTINGS

  readonly #db: Database

  /** The process-wide store, opened on first use. After a failure the next call tries again. */
  static getInstance(): SystemConfigStore {
    // A constructor that throws leaves before slot.set, so no broken store is kept. For an
    // existing store the same object is set again, which the slot must accept without closing it.
    const store = slot.get() ?? new SystemConfigStore()
    slot.set(store)
    return store
  }

  /** Closes the process-wide store, so that the next use opens the database of the current environment. For tests. */
  static resetInstance(): void {
    slot.set(undefined)
  }

  /**
   * The default path is worked out at each construction, so it follows the environment of that
   * moment. A store made directly with new is not in the slot: resetInstance does not reach it,
   * and its owner has to close it.
   */
  constructor(filePath = getDatabasePath('system-config.db')) {
    this.#db = openPrivateDatabase(filePath, initTables)
  }

  /**
   * Hands out the shared handle and not a new connection. Callers must not close it, nor keep it
   * beyond resetInstance, which closes it under them.
   */
  getDb(): Database {
    return this.#db
  }

  /**
   * The bound operations keep pointing at the closed handle, so a store is of no further use after
   * this.
   */
  close(): void {
    this.#db.close()
  }

  /**
   * Takes the database parameter off the front of a function and keeps the types of the rest,
   * optional ones included. An operation must therefore have the database first. For an overloaded
   * function TypeScript would infer only the last signature.
   */
  #bind<Values extends unknown[], Result>(
    operation: (db: Database, ...values: Values) => Result,
  ): (...values: Values) => Result {
    // Reads the handle when the operation is called, not when it is bound. This matters because
    // field initialisers run before the constructor body, when #db has no value yet; passing
    // this.#db along at binding time would fix undefined in every operation.
    return (...values) => operation(this.#db, ...values)
  }

  /**
   * These are fields and not methods: each store has its own functions, they work when passed on
   * without the store, and they are not found on the prototype. setAppSetting('language', 'en') on
   * the store becomes setAppSetting(db, 'language', 'en') in the module.
   */
  readonly getAppSetting = this.#bind(appSettings.getAppSetting)
  readonly setAppSetting = this.#bind(appSettings.setAppSetting)

  /**
   * Not bound, because the built-in routing does not depend on the database. Choosing between it
   * and a stored one is left to the caller.
   */
  readonly getDefaultModelProviderRouting = routings.getDefaultModelProviderRouting
  /**
   * Null means that nothing is stored for the model, while an empty provider order is a stored
   * choice and must not be treated as absent.
   */
  readonly getModelProviderRouting = this.#bind(routings.getModelProviderRouting)
  readonly saveModelProviderRouting = this.#bind(routings.saveModelProviderRouting)
  readonly deleteModelProviderRouting = this.#bind(routings.deleteModelProviderRouting)
  readonly getAllModelProviderRoutings = this.#bind(routings.getAllModelProviderRoutings)

  readonly getDisabledTools = this.#bind(tools.getDisabledTools)
  readonly setToolDisabled = this.#bind(tools.setToolDisabled)
  readonly saveDisabledTools = this.#bind(tools.saveDisabledTools)

  readonly saveEnvironmentConfig = this.#bind(environment.saveEnvironmentConfig)
  readonly getEnvironmentConfig = this.#bind(environment.getEnvironmentConfig)
  readonly getAllEnvironmentConfigs = this.#bind(environment.getAllEnvironmentConfigs)
  readonly deleteEnvironmentConfig = this.#bind(environment.deleteEnvironmentConfig)

  /**
   * Needs no database either, so it is passed on as it is.
   */
  readonly getDefaultWorkspaceSettings = workspace.getDefaultWorkspaceSettings
  readonly getWorkspaceSettings = this.#bind(workspace.getWorkspaceSettings)
  readonly saveWorkspaceSettings = this.#bind(workspace.saveWorkspaceSettings)
  readonly saveScriptDir = this.#bind(workspace.saveScriptDir)
  readonly saveSkillDirs = this.#bind(workspace.saveSkillDirs)
  readonly saveDefaultSkillDir = this.#bind(workspace.saveDefaultSkillDir)
  readonly saveImageDir = this.#bind(workspace.saveImageDir)
  readonly saveMemoryDir = this.#bind(workspace.saveMemoryDir)
  readonly addSkillDir = this.#bind(workspace.addSkillDir)
  readonly removeSkillDir = this.#bind(workspace.removeSkillDir)
  readonly setDefaultSkillDir = this.#bind(workspace.setDefaultSkillDir)
  readonly addWorkspaceDir = this.#bind(workspace.addWorkspaceDir)
  readonly removeWorkspaceDir = this.#bind(workspace.removeWorkspaceDir)
  readonly saveWorkspaceDirs = this.#bind(workspace.saveWorkspaceDirs)

  readonly getModelConfig = this.#bind(models.getModelConfig)
  readonly saveModelConfig = this.#bind(models.saveModelConfig)
  readonly getModelConfigProfiles = this.#bind(models.getModelConfigProfiles)
  readonly getModelConfigProfile = this.#bind(models.getModelConfigProfile)
  readonly saveModelConfigProfiles = this.#bind(models.saveModelConfigProfiles)
  readonly updateModelContextWindow = this.#bind(models.updateModelContextWindow)
  readonly deleteModelConfig = this.#bind(models.deleteModelConfig)

  /**
   * These four getters have other names in their modules, with Migrated in them, so a search for
   * the field name does not lead to the function. initTables has no step for image or video
   * profiles; settings from older files appear as profiles through these reads.
   */
  readonly getImageToolConfigProfiles = this.#bind(images.getMigratedImageToolConfigProfiles)
  readonly getImageToolConfigProfile = this.#bind(images.getMigratedImageToolConfigProfile)
  readonly saveImageToolConfigProfiles = this.#bind(images.saveImageToolConfigProfiles)
  readonly getVideoToolConfigProfiles = this.#bind(videos.getMigratedVideoToolConfigProfiles)
  readonly getVideoToolConfigProfile = this.#bind(videos.getMigratedVideoToolConfigProfile)
  readonly saveVideoToolConfigProfiles = this.#bind(videos.saveVideoToolConfigProfiles)

  readonly getWebSearchToolConfig = this.#bind(tools.getWebSearchToolConfig)
  readonly saveWebSearchToolConfig = this.#bind(tools.saveWebSearchToolConfig)
  readonly deleteWebSearchToolConfig = this.#bind(tools.deleteWebSearchToolConfig)
  readonly getMediaAnalysisToolConfig = this.#bind(tools.getMediaAnalysisToolConfig)
  readonly saveMediaAnalysisToolConfig = this.#bind(tools.saveMediaAnalysisToolConfig)
  readonly deleteMediaAnalysisToolConfig = this.#bind(tools.deleteMediaAnalysisToolConfig)

  readonly getNameConfig = this.#bind(names.getNameConfig)
  readonly saveAgentName = this.#bind(names.saveAgentName)
  readonly saveUserName = this.#bind(names.saveUserName)
  readonly saveNameConfig = this.#bind(names.saveNameConfig)

  readonly saveConnectorConfig = this.#bind(connectors.saveConnectorConfig)
  readonly getConnectorConfig = this.#bind(connectors.getConnectorConfig)
  readonly getAllConnectorConfigs = this.#bind(connectors.getAllConnectorConfigs)
  readonly setConnectorEnabled = this.#bind(connectors.setConnectorEnabled)
  readonly deleteConnectorConfig = this.#bind(connectors.deleteConnectorConfig)

  /**
   * The table allows one record for a connector and user, and a pairing code belongs to one
   * record, so the lookups by code and by user each have at most one match.
   */
  readonly savePairingRecord = this.#bind(pairings.savePairingRecord)
  readonly getPairingRecordByCode = this.#bind(pairings.getPairingRecordByCode)
  readonly getPairingRecordByUser = this.#bind(pairings.getPairingRecordByUser)
  readonly approvePairingRecord = this.#bind(pairings.approvePairingRecord)
  readonly setAdminPairing = this.#bind(pairings.setAdminPairing)
  readonly isAdminUser = this.#bind(pairings.isAdminUser)
  readonly deletePairingRecord = this.#bind(pairings.deletePairingRecord)
  readonly getAllPairingRecords = this.#bind(pairings.getAllPairingRecords)

  readonly saveTabConfig = this.#bind(tabs.saveTabConfig)
  readonly getTabConfig = this.#bind(tabs.getTabConfig)
  readonly updateTabFastMode = this.#bind(tabs.updateTabFastMode)
  readonly updateTabAgentName = this.#bind(tabs.updateTabAgentName)
  readonly updateTabIdentity = this.#bind(tabs.updateTabIdentity)
  readonly deleteTabConfig = this.#bind(tabs.deleteTabConfig)
  readonly updateTabBoundFolder = this.#bind(tabs.updateTabBoundFolder)
  readonly deleteNonPersistentTabs = this.#bind(tabs.deleteNonPersistentTabs)
  readonly getAllPersistentTabs = this.#bind(tabs.getAllPersistentTabs)

  readonly upsertRecentFile = this.#bind(recentFiles.upsertRecentFile)
  /**
   * The same cleanup runs as the last upgrade at each start; here it can be called while the
   * program is running.
   */
  readonly cleanupInvalidRecentFiles = this.#bind(recentFiles.cleanupInvalidRecentFiles)
  readonly getRecentFiles = this.#bind(recentFiles.getRecentFiles)
  readonly deleteRecentFile = this.#bind(recentFiles.deleteRecentFile)
  readonly deleteRecentFileByPath = this.#bind(recentFiles.deleteRecentFileByPath)
  readonly clearRecentFiles = this.#bind(recentFiles.clearRecentFiles)
}
