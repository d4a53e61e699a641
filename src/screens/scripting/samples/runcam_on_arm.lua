-- Corvane Configurator sample: a RunCam records while the vehicle is armed.
-- Written for Corvane Configurator. It is not a file of ArduPilot.
-- Set the camera up first: only then does the vehicle have CAM_RC_BTN_DELAY.
-- Try it on the ground before you fly with it.

local RUNCAM_CONTROL = 78 -- an auxiliary function of the firmware, not a serial port
local STOP_POSITION, START_POSITION = 0, 2 -- what that function does, not a receiver channel
local SHORT_DELAY_DIVISOR = 3
local SEVERITY_ERROR, SEVERITY_INFO = 3, 6

local button_delay_ms = param:get("CAM_RC_BTN_DELAY")
if not button_delay_ms then
  gcs:send_text(SEVERITY_ERROR, "RunCam: no CAM_RC_BTN_DELAY, script stopped")
  return
end
local short_delay_ms = math.max(1, math.floor(button_delay_ms / SHORT_DELAY_DIVISOR))

-- State, not a setting.
local recording = false

local function update()
  local armed = arming:is_armed()
  if armed == recording then
    return update, short_delay_ms
  end
  recording = armed
  rc:run_aux_function(RUNCAM_CONTROL, armed and START_POSITION or STOP_POSITION)
  gcs:send_text(SEVERITY_INFO, armed and "RunCam: start recording" or "RunCam: stop recording")
  -- The camera needs this long for one press of its button.
  return update, math.floor(button_delay_ms)
end

return update, short_delay_ms
