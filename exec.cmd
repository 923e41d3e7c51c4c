@rem Our npm scripts begin with the `exec` of other systems, so that signals reach the program itself.
@%*
