/** Corners of the figure that the machine projects while it is lined up: a stem with a bar at each end, in millimetres. */
const CORNERS = [
  ...['X57.490Y-0.100', 'X57.570Y-0.060', 'X57.570Y0.060', 'X57.490Y0.100', 'X49.090Y0.100', 'X49.090Y114.900'],
  ...['X57.490Y114.900', 'X57.570Y114.940', 'X57.570Y115.060', 'X57.490Y115.100', 'X40.490Y115.100'],
  ...['X40.410Y115.060', 'X40.410Y114.940', 'X40.490Y114.900', 'X48.890Y114.900', 'X48.890Y0.100'],
  ...['X40.490Y0.100', 'X40.410Y0.060', 'X40.390Y0.020'],
]

/** It is traced as it stands: no job's rules apply to it. */
export const FIGURE = [
  ...['# GLOBAL START', '', '# VR1 HEAD', 'G0 F180000', 'M4 S0', 'G1 F180000', 'M114 S1', '', ''],
  ...['M535U1', '', 'G100', '', 'M110U1', 'M111S3', 'M105A0B-3', '', 'G0 U-0', 'G101', 'G21', '', '', '', ''],
  ...['# blockConfig={"powerFactor":0.001,"isVector":true}', 'G90', 'G0X40.390Y0.020'],
  'G1X40.450Y-0.090S60F480000',
  ...CORNERS.map((corner) => `G1${corner}`),
  ...['# VR1 TAIL', 'G90', 'G0 S0', '', 'G0 F180000', 'G1 F180000', 'M6 P1', '', '# GLOBAL END', ''],
].join('\n')
