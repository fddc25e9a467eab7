import { publicAction, type Actions } from '../../actions'

/** Offers the app's next version where the service's settings name one. */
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
        // Empty: the app's own number and account of customer service.
        CallTel: '',
        WxNumber: '',
      },
    }
  }),
} satisfies Actions
