import { publicAction, type Actions } from '../../actions'

/** Tells the app whether there is a newer version. The environment variables UPDATE_… describe it. */
export const AppService = {
  UpdateApp: publicAction(({ version }) => {
    const { UPDATE_VERSION, UPDATE_URL = '', UPDATE_LOG = '', UPDATE_FORCED } = process.env
    return {
      VersionInfo: {
        NeedUpdate: String(Number(UPDATE_VERSION) > Number(version)),
        IsForceUpdate: String(UPDATE_FORCED === '1'),
        IsLoginShowDialog: 'true',
        UpdateType: 'pkg',
        UpdateLog: UPDATE_LOG,
        DownloadUrl: UPDATE_URL,
        // Empty: the app shows its default contacts.
        CallTel: '',
        WxNumber: '',
      },
    }
  }),
} satisfies Actions
